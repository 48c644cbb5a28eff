import { memory, type Known } from './folder-scan.ts';
import { statsAt } from './files.ts';
import { diskPath } from './disk-names.ts';
import { findSeen, learn, readLearned, readScanCache } from './scan-cache.ts';
import { stampOf } from './stamps.ts';
import type { Store } from './state.ts';
import { TreeReader } from './tree.ts';

/** Smaller files are read again as fast as one finds out what is known of them. */
const largeFile = 8 * 1024 * 1024;

/**
 * Does something to files that leaves their contents alone but not their times, such as a change of their modes. The next
 * scan knows large ones all the same, and needn't read them.
 */
export function touch({ root, folder }: Store, paths: readonly string[], work: () => void): void {
  const large = paths.flatMap((path) => {
    const stats = statsAt(diskPath(root, path));
    return stats?.isFile() && stats.size > largeFile ? [{ path, stats }] : [];
  });
  if (!large.length) return work();
  const [cache, learned, reader] = [readScanCache(folder), readLearned(folder), new TreeReader(folder)];
  const known = large.map(({ path, stats }) => {
    const at = path.lastIndexOf('/');
    const parent = path.slice(0, Math.max(0, at));
    const facts = { reader, known: (each: string) => learned.get(each) ?? new Map<string, Known>() };
    return memory(facts, parent, cache && findSeen(folder, cache, parent))(path.slice(at + 1), stats);
  });
  work();
  const facts = large.flatMap(({ path, stats }, i): [string, Known][] => {
    const now = statsAt(diskPath(root, path));
    const isAsBefore = now?.size === stats.size && now.mtimeMs === stats.mtimeMs;
    return known[i] && isAsBefore ? [[path, [now.size, stampOf(now), known[i]]]] : [];
  });
  if (facts.length) learn(folder, facts);
}

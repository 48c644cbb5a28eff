import { memory, type Known } from '../scan/folder-scan.ts';
import { statsAt } from '../disk/files.ts';
import { diskPath } from '../../disk-names.ts';
import { findSeen, learn, readLearned, readScanCache } from '../scan/scan-cache.ts';
import { stampOf } from '../disk/stamps.ts';
import type { Store } from '../state/model.ts';
import { CurrentReader } from '../contents/tree.ts';

/** Reading a smaller file again is as fast as looking it up in the cache. */
const largeFile = 8 * 1024 * 1024;

/**
 * Runs `work`, which changes the ctime of files but not their contents, such as a chmod. Updates the scan cache, so
 * that the next scan needn't hash large files again.
 */
export function touch({ root, folder }: Store, paths: readonly string[], work: () => void): void {
  const large = paths.flatMap((path) => {
    const stats = statsAt(diskPath(root, path));
    return stats?.isFile() && stats.size > largeFile ? [{ path, stats }] : [];
  });
  if (!large.length) return work();
  const [cache, learned, reader] = [readScanCache(folder), readLearned(folder), new CurrentReader(folder)];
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

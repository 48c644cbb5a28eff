import { lstatSync } from 'node:fs';
import { join } from 'node:path';
import { Crew, tasksOf } from './crew.ts';
import type { Known } from './folder-scan.ts';
import { settle } from './objects.ts';
import { learn } from './scan-cache.ts';
import type { Store } from './state.ts';
import type { Kept } from './store-job.ts';
import type { Item } from './tree.ts';

/** How many files one thread takes at a time. */
const taskSize = 16;
/** Several threads pay with this many files, or with this many bytes. */
const manyFiles = 200;
const manyBytes = 64 * 1024 * 1024;

export function isHeavy(sizes: readonly number[]): boolean {
  let [files, bytes] = [0, 0];
  for (const size of sizes) if (++files > manyFiles || (bytes += size) > manyBytes) return files > 1;
  return false;
}

/** Cuts a list into texts for threads to take. */
export function inTasks(list: readonly unknown[]): string[] {
  return Array.from({ length: Math.ceil(list.length / taskSize) }, (_, i) =>
    JSON.stringify(list.slice(i * taskSize, (i + 1) * taskSize)),
  );
}

/** Stores the contents of files. The result lacks those that have gone meanwhile. */
export async function keepFiles({ root, folder }: Store, paths: readonly string[]): Promise<Map<string, Item>> {
  const kept = new Map<string, Item>();
  if (!paths.length) return kept;
  const some = paths.slice(0, manyFiles + 1);
  const sizes = some.map((path) => lstatSync(join(root, path), { throwIfNoEntry: false })?.size ?? 0);
  const crew = await Crew.start('./store-job.ts', { root, folder }, isHeavy(sizes));
  const results = (await crew.share<Kept[]>('keep', tasksOf(inTasks(paths)))).flat();
  await settle(folder, paths.length, (step) => crew.all(step));
  const facts: [string, Known][] = [];
  results.forEach((result, i) => {
    if (!result) return;
    kept.set(paths[i]!, result.item);
    if (result.known) facts.push([paths[i]!, result.known]);
  });
  learn(folder, facts);
  return kept;
}

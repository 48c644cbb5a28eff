import { mkdirSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { Crew, tasksOf } from './crew.ts';
import { diskPath } from './disk-names.ts';
import { statsAt, temporaryPath } from './files.ts';
import type { Known } from './folder-scan.ts';
import { copyHelpers, inTasks, onTaskOf, type OnFile } from './keep.ts';
import type { PlaceSetting } from './place-job.ts';
import type { Item } from './tree.ts';

type Write = [path: string, item: Item];

/** Fewer files are as fast one by one. */
const manyFiles = 100;

export const pathsOf = (writes: readonly Write[]): string[] => writes.map(([path]) => path);

/** What became of files in folders that were not there before. */
export interface Filled {
  facts: [path: string, known: Known][];
  lost: string[];
  /** Those that are left to place one by one. */
  rest: Write[];
}

/**
 * Fills folders that are not there yet aside, and puts each in its place in one step. Nobody can have anything in them,
 * so that their files need not be looked after one by one.
 */
export async function fillNewFolders(
  setting: PlaceSetting,
  writes: readonly Write[],
  onFile: OnFile | undefined,
): Promise<Filled> {
  const filled: Filled = { facts: [], lost: [], rest: [] };
  const groups = Map.groupBy(writes, firstMissing(setting.root));
  filled.rest.push(...(groups.get('') ?? []));
  groups.delete('');
  const chosen = [...groups.values()].flat();
  if (chosen.length < manyFiles) return { ...filled, rest: [...writes] };
  const aside = temporaryPath(setting.folder);
  for (const folder of new Set(chosen.map(([path]) => dirname(path))))
    mkdirSync(diskPath(aside, folder), { recursive: true });
  try {
    const crew = await Crew.start(
      'place',
      { ...setting, root: aside },
      copyHelpers(chosen.map(([, { size }]) => size)),
    );
    const results = (
      await crew.share<(Known | 'lost')[]>('fill', tasksOf(inTasks(chosen)), onTaskOf(pathsOf(chosen), onFile))
    ).flat();
    const places = new Map(chosen.map(([path], i) => [path, i]));
    // A file that somebody changes from now on shows another time than the one that it was written at.
    await new Promise((resolve) => setTimeout(resolve, 15));
    for (const [folder, files] of groups) {
      if (!move(diskPath(aside, folder), diskPath(setting.root, folder))) {
        filled.rest.push(...files);
        continue;
      }
      for (const [path] of files) {
        const known = results[places.get(path)!]!;
        if (known === 'lost') filled.lost.push(path);
        else filled.facts.push([path, known]);
      }
    }
  } finally {
    rmSync(aside, { recursive: true, force: true });
  }
  return filled;
}

/** Answers false when somebody else has made the folder meanwhile, or when it lies on another disk than the store. */
function move(from: string | Buffer, to: string | Buffer): boolean {
  try {
    renameSync(from, to);
    return true;
  } catch (error) {
    if (['EEXIST', 'ENOTEMPTY', 'EXDEV', 'ENOTDIR', 'EPERM'].includes((error as NodeJS.ErrnoException).code!))
      return false;
    throw error;
  }
}

/** Finds the topmost folder on the way to a file that is not there; an empty text when all are. */
function firstMissing(root: string): (write: Write) => string {
  const known = new Map<string, string>([['.', '']]);
  const find = (folder: string): string => {
    let found = known.get(folder);
    if (found === undefined) {
      found = find(dirname(folder)) || (statsAt(diskPath(root, folder)) ? '' : folder);
      known.set(folder, found);
    }
    return found;
  };
  // Names that are no text need more care than this.
  return ([path]) => (typeof diskPath(root, path) === 'string' ? find(dirname(path)) : '');
}

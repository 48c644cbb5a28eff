import { renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { Crew, tasksOf } from './crew.ts';
import { diskPath, isText } from './disk-names.ts';
import { statsAt, temporaryPath } from './files.ts';
import type { Known } from './folder-scan.ts';
import { copyHelpers, inTasks, onTaskOf, type OnFile } from './keep.ts';
import { beginWriting, type Write } from './new-files.ts';
import type { PlaceSetting } from './place-job.ts';

/** Fewer files are as fast one by one. */
const manyFiles = 100;

export const pathsOf = (writes: readonly Write[]): string[] => writes.map(([path]) => path);

/** What became of files in folders that were not there before. */
export interface Filled {
  facts: [path: string, known: Known][];
  lost: string[];
  /** Those that are left to place one by one. */
  rest: readonly Write[];
}

/** Folders on their way into the workspace. What is not in its place at the end of their use goes again. */
export interface NewFolders extends AsyncDisposable {
  /** Helps to fill them, and puts each in its place in one step. */
  place(onFile: OnFile | undefined): Promise<Filled>;
}

/**
 * Begins to fill folders that are not there yet, aside and with other threads. Nobody can have anything in them, so that
 * their files need not be looked after one by one.
 */
export function fillNewFolders(setting: PlaceSetting, writes: readonly Write[]): NewFolders {
  const groups = Map.groupBy(writes, firstMissing(setting.root));
  const others = groups.get('') ?? [];
  groups.delete('');
  const chosen = [...groups.values()].flat();
  if (chosen.length < manyFiles)
    return { place: async () => ({ facts: [], lost: [], rest: writes }), [Symbol.asyncDispose]: async () => {} };
  const aside = { ...setting, root: temporaryPath(setting.folder) };
  const writing = beginWriting(aside, chosen);
  return {
    async place(onFile) {
      const known: (Known | 'lost' | undefined)[] = await writing.finish(onFile);
      await fillRest(aside, chosen, known, onFile);
      const filled: Filled = { facts: [], lost: [], rest: others };
      let next = 0;
      for (const [folder, files] of groups) {
        const first = next;
        next += files.length;
        if (!move(diskPath(aside.root, folder), diskPath(setting.root, folder))) {
          filled.rest = [...filled.rest, ...files];
          continue;
        }
        files.forEach(([path], i) => {
          const fact = known[first + i]!;
          if (fact === 'lost') filled.lost.push(path);
          else filled.facts.push([path, fact]);
        });
      }
      return filled;
    },
    async [Symbol.asyncDispose]() {
      await writing.written;
      rmSync(aside.root, { recursive: true, force: true });
    },
  };
}

async function fillRest(
  setting: PlaceSetting,
  writes: readonly Write[],
  known: (Known | 'lost' | undefined)[],
  onFile: OnFile | undefined,
): Promise<void> {
  const places = writes.flatMap((_, i) => (known[i] ? [] : [i]));
  if (!places.length) return;
  const rest = places.map((i) => writes[i]!);
  const crew = await Crew.start('place', setting, copyHelpers(rest.map(([, { size }]) => size)));
  const results = await crew.share<(Known | 'lost')[]>('fill', tasksOf(inTasks(rest)), onTaskOf(pathsOf(rest), onFile));
  results.flat().forEach((fact, i) => (known[places[i]!] = fact));
  crew.release();
}

/**
 * Answers false when somebody else has made the folder meanwhile or taken the one above it, or when it lies on another
 * disk than the store.
 */
function move(from: string | Buffer, to: string | Buffer): boolean {
  try {
    renameSync(from, to);
    return true;
  } catch (error) {
    if (['EEXIST', 'ENOTEMPTY', 'ENOENT', 'EXDEV', 'ENOTDIR', 'EPERM'].includes((error as NodeJS.ErrnoException).code!))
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
  return ([path]) => (isText(root) && isText(path) ? find(dirname(path)) : '');
}

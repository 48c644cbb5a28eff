import { basename, dirname } from 'node:path';
import { diskPath, namesIn } from '../../disk-names.ts';
import { Failure } from '../../failure.ts';
import { CurrentReader } from '../contents/tree.ts';
import { statsAt } from '../disk/files.ts';
import type { Store } from '../state/model.ts';
import { pathsOf } from './new-folders.ts';
import { holds, type Plan } from './working-copy.ts';

/**
 * Many disks find a file by other names than its own: where the case of letters makes no difference, "photo" leads to "Photo".
 * Whoever plans by what folders list would replace that unseen. So this fails for a file that the plan leaves alone, unless it is
 * as in the current version, whose top folder is `tree`.
 */
export function checkNames({ root, folder }: Store, tree: string, { writes, deletes }: Plan): void {
  const going = new Set([...deletes, ...pathsOf(writes)]);
  const [listings, current] = [new Listings(root), new CurrentReader(folder)];
  for (const [path, item] of writes) {
    const found = listings.find(path);
    if (found === undefined || going.has(found) || statsAt(diskPath(root, path))?.isDirectory()) continue;
    // Saved by either name, if only its letters have changed since.
    if (![item, current.file(tree, found), current.file(tree, path)].some((each) => each && holds(root, found, each)))
      throw new Failure('refused', `"${found}" is in the way of "${path}". Nothing was changed.`);
  }
}

interface Listing {
  /** The folder by its own name, with a "/" at the end. */
  path: string;
  names: ReadonlySet<string>;
  /** The names by what disks may take for the same. */
  alike: ReadonlyMap<string, string>;
}

const fold = (name: string): string => name.normalize('NFC').toUpperCase();

/** What folders list. Reads each once. */
class Listings {
  private readonly root: string;
  private readonly known = new Map<string, Listing | undefined>();

  constructor(root: string) {
    this.root = root;
  }

  /** The listed path of what is found at another one, if anything is. */
  find(path: string): string | undefined {
    const [folder, name] = [this.list(dirname(path)), basename(path)];
    if (!folder || folder.names.has(name)) return folder && folder.path + name;
    // Windows also finds files by short names, which no folder lists.
    return statsAt(diskPath(this.root, path)) && folder.path + (folder.alike.get(fold(name)) ?? '…');
  }

  private list(folder: string): Listing | undefined {
    if (!this.known.has(folder)) this.known.set(folder, this.read(folder));
    return this.known.get(folder);
  }

  private read(folder: string): Listing | undefined {
    const path = folder === '.' ? '' : this.find(folder);
    if (path === undefined) return undefined;
    try {
      const names = namesIn(diskPath(this.root, folder));
      return {
        path: path && `${path}/`,
        names: new Set(names),
        alike: new Map(names.map((each) => [fold(each), each])),
      };
    } catch {
      // It is a file, or closed.
      return undefined;
    }
  }
}

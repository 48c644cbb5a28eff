import { basename, dirname } from 'node:path';
import { diskPath, namesIn } from '../../disk-names.ts';
import { statsAt } from './files.ts';

interface Listing {
  /** The folder by its own name, with a "/" at the end. */
  path: string;
  names: ReadonlySet<string>;
  /** The names by what disks may take for the same. */
  alike: ReadonlyMap<string, string>;
}

const fold = (name: string): string => name.normalize('NFC').toUpperCase();

/** What folders list. Reads each once. */
export class Listings {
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

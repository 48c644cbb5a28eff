import { diskPath } from '../../disk-names.ts';
import { Failure } from '../../failure.ts';
import { CurrentReader } from '../contents/tree.ts';
import { statsAt } from '../disk/files.ts';
import { Listings } from '../disk/listings.ts';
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

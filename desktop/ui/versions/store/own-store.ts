import { joinPath, lstatTolerant, parentPath } from '../../core/index.ts';

const hasStore = async (folder: string): Promise<boolean> =>
  Boolean(await lstatTolerant(joinPath(folder, '.orvik')).catch(() => null));

/**
 * Fails where somebody has deleted the versions of a workspace that lies in another one: the back end would take the
 * outer workspace then, and change its files.
 */
export async function checkOwnStore(workdir: string): Promise<void> {
  let folder = workdir;
  while (!(await hasStore(folder))) {
    if (folder === parentPath(folder)) return;
    folder = parentPath(folder);
  }
  if (folder !== workdir) throw new Error(`There are no versions in ${workdir} any more.`);
}

import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/**
 * Whoever also keeps the folder in Git shall not commit every version that is made here. A store that Git has already stays
 * there as a whole: its copies would be damaged without what is new.
 */
export function hideFromGit(folder: string): void {
  const list = join(folder, '.gitignore');
  if (existsSync(list) || isInGit(folder)) return;
  try {
    writeFileSync(list, '*\n');
  } catch {
    // The disk may be full: the next change tries again.
    rmSync(list, { force: true });
  }
}

function isInGit(folder: string): boolean {
  let root = dirname(folder);
  while (!existsSync(join(root, '.git')) && root !== dirname(root)) root = dirname(root);
  try {
    return readFileSync(join(root, '.git', 'index')).includes(`${basename(folder)}/state.json`);
  } catch {
    // Git has nothing yet.
    return false;
  }
}

import { copyFile, mkdir, open, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { outputOf } from '../shell/processes.ts';

// A program's folder holds its start command and `resources`, which an update replaces. When the machine stops between
// the two renamings, the start command takes the first one back.
const replaced = (program: string): string => join(program, 'resources.replaced');
const waiting = (program: string): string => join(program, 'resources.next');
const unpacked = (program: string): string => join(program, 'resources.new');

/** Puts new resources in the place of a program's own. When that fails half way, the old ones return. */
async function swapResources(program: string, next: string): Promise<void> {
  const current = join(program, 'resources');
  await rm(replaced(program), { recursive: true, force: true });
  await rename(current, replaced(program));
  try {
    await rename(next, current);
  } catch (error) {
    await rename(replaced(program), current);
    throw error;
  }
}

/** Removes what the last update has left; the program that it replaced may still have been running then. */
export async function removeReplaced(program: string): Promise<void> {
  for (const folder of [replaced(program), unpacked(program)]) await rm(folder, { recursive: true, force: true });
}

/** Unpacks a checked archive inside the program's folder and changes over to it; on Windows the next start does that. */
export async function installUpdate(
  archive: string,
  program: string,
  platform: string = process.platform,
): Promise<void> {
  const folder = unpacked(program);
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder);
  try {
    await outputOf('tar', ['-xf', archive, '-C', folder]);
    // Names reach the disk before contents do: a machine that stops soon after would be left with empty files.
    if (process.platform === 'linux') await outputOf('sync', ['--file-system', folder]);
    const next = join(folder, 'orvik');
    if (platform === 'win32') {
      await rm(waiting(program), { recursive: true, force: true });
      await rename(join(next, 'resources'), waiting(program));
      return;
    }
    await swapResources(program, join(next, 'resources'));
    for (const name of await readdir(next)) await rename(join(next, name), join(program, name));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** Puts a checked download in the place of the file that the program is. */
export async function replaceAppImage(download: string, file: string): Promise<void> {
  const next = `${file}.new`;
  try {
    await copyFile(download, next);
    await using copy = await open(next, 'r+');
    await copy.chmod(0o755);
    await copy.sync();
    await rename(next, file);
  } catch (error) {
    await rm(next, { force: true });
    throw error;
  }
}

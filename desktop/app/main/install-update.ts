import { copyFile, mkdir, open, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { outputOf } from '../shell/processes.ts';

// A program's folder holds its start command and `resources`, which an update replaces by two renames. If the machine
// crashes between them, the start command undoes the first.
const replaced = (program: string): string => join(program, 'resources.replaced');
const waiting = (program: string): string => join(program, 'resources.next');
const unpacked = (program: string): string => join(program, 'resources.new');

/** Replaces a program's resources. If the second rename fails, the old ones are put back. */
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

/** Removes the old program, which could still be running when it was replaced. */
export async function removeReplaced(program: string): Promise<void> {
  for (const folder of [replaced(program), unpacked(program)]) await rm(folder, { recursive: true, force: true });
}

/**
 * Unpacks a verified archive and replaces the program by it. On Windows, where files in use can't move, the next start
 * does.
 */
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
    // Flush before the rename: after a crash the new files could be empty otherwise.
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

/** Replaces the AppImage by a verified download. */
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

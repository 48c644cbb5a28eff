import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { access, lstat, mkdir, readFile, realpath, rename, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { isTrusted } from '../../../common/trusted-store.ts';
import { type Copied, copyToMove, removeCopied } from './move.ts';

/** Where the disk of a folder is mounted. */
async function mountPointOf(folder: string): Promise<string> {
  const place = join(await realpath(folder), '/');
  const mounts = (await readFile('/proc/self/mountinfo', 'utf8')).split('\n').map((line) => line.split(' ')[4] ?? '/');
  return mounts
    .map((mount) => mount.replace(/\\(\d{3})/g, (_, code: string) => String.fromCharCode(parseInt(code, 8)))) // blanks
    .filter((mount) => place.startsWith(join(mount, '/')))
    .reduce((longest, mount) => (mount.length > longest.length ? mount : longest));
}

/** The person's trash on a disk. Fails where they can't make one, or somebody else may have put it there. */
async function trashOn(disk: string): Promise<string> {
  const user = process.getuid!();
  const trash = join(disk, `.Trash-${user}`);
  await mkdir(trash, { recursive: true, mode: 0o700 });
  if (!isTrusted(user, await lstat(trash), await lstat(disk))) throw new Error(`${trash} is another person's.`);
  return trash;
}

interface Place {
  place: string;
  /** The file that says where the item was. */
  note: string;
}

async function placeIn(trash: string, item: string): Promise<Place> {
  const name = randomUUID();
  const note = join(trash, 'info', `${name}.trashinfo`);
  for (const folder of ['files', 'info']) await mkdir(join(trash, folder), { recursive: true, mode: 0o700 });
  const date = new Date().toLocaleString('sv').replace(' ', 'T');
  await writeFile(note, `[Trash Info]\nPath=${pathToFileURL(item).pathname}\nDeletionDate=${date}\n`);
  return { place: join(trash, 'files', name), note };
}

/** Moves an item to a place in a trash. If that is on another disk, answers with what was copied and is still to go. */
async function moveOrCopy(item: string, place: string): Promise<Copied | undefined> {
  try {
    await rename(item, place);
    return undefined;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    await access(dirname(item), constants.W_OK); // else it could be copied, but not removed
    return copyToMove(item, place);
  }
}

/**
 * Moves an item to the trash of its disk, where nothing has to be copied. Many disks have a top folder in which a person can't
 * make one: then it is that at home.
 */
export async function moveToLinuxTrash(item: string): Promise<void> {
  const home = join(process.env['XDG_DATA_HOME'] || join(homedir(), '.local/share'), 'Trash');
  const [disk, homeDisk] = await Promise.all([mountPointOf(dirname(item)), mountPointOf(homedir())]);
  const onDisk = async (): Promise<Place> => placeIn(await trashOn(disk), item);
  const { place, note } = (disk !== homeDisk && (await onDisk().catch(() => undefined))) || (await placeIn(home, item));
  const copied = await moveOrCopy(item, place).catch(async (error: Error & { dest?: string }) => {
    await rm(note, { force: true });
    delete error.dest; // The failure is about what must stay, not about its place in the trash.
    throw error;
  });
  if (copied) await removeCopied(item, copied, 'the trash');
}

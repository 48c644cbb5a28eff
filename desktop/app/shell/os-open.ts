import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { constants } from 'node:fs';
import { access, lstat, mkdir, readFile, rename, stat, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import type { Answers } from './answers.ts';
import { copyToMove, removeCopied } from './move.ts';
import { launch, outputOf, startApart } from './processes.ts';

const outsideSchemes = ['http:', 'https:', 'mailto:'];

/** The command that opens an address or a path with the default program. */
function opener(target: string): [string, string[]] {
  if (process.platform === 'darwin') return ['open', [target]];
  if (process.platform === 'win32') return ['rundll32', ['url.dll,FileProtocolHandler', target]];
  return ['xdg-open', [target]];
}

/** `xdg-open` may stay as the program that it opened: after so many milliseconds, it counts as successful. */
const longestSearch = 1500;

/** Opens an address or a path with the default program, and fails when there is none. */
async function open(target: string): Promise<void> {
  const opening = await startApart(...opener(target));
  if (process.platform === 'win32') return;
  const ended = once(opening, 'exit') as Promise<[number | null]>;
  const [code] = await Promise.race([ended, sleep(longestSearch, [0], { ref: false })]);
  if (code) throw new Error(`No program on this system can open ${target}`);
}

/** Calls the desktop's file manager over D-Bus, and fails when there is none. */
async function askFileManager(method: 'ShowItems' | 'ShowItemProperties', path: string): Promise<void> {
  const address = pathToFileURL(path).href.replaceAll("'", '%27');
  const object = ['--dest=org.freedesktop.FileManager1', '--object-path=/org/freedesktop/FileManager1'];
  const call = [`--method=org.freedesktop.FileManager1.${method}`, `['${address}']`, ''];
  await outputOf('gdbus', ['call', '--session', ...object, ...call]);
}

/** Shows a file selected in its folder, where the desktop's file manager can do that. */
async function reveal(path: string): Promise<void> {
  if (process.platform === 'darwin') return launch('open', ['-R', path]);
  if (process.platform === 'win32')
    // With quotes around all of it, Explorer opens another folder.
    return launch('explorer.exe', [`/select,"${path}"`], { windowsVerbatimArguments: true });
  try {
    await askFileManager('ShowItems', path);
  } catch {
    // No file manager on D-Bus: open the folder without a selection.
    await open(dirname(path));
  }
}

async function showProperties(path: string): Promise<void> {
  if (process.platform === 'darwin') {
    const tell = 'tell application "Finder" to open information window of (POSIX file (item 1 of argv) as alias)';
    await outputOf('osascript', ['-e', 'on run argv', '-e', tell, '-e', 'end run', path]);
  } else if (process.platform === 'win32') {
    // The panel closes with the process that opened it, hence the sleep, and nobody waits.
    const folder = '(New-Object -ComObject Shell.Application).NameSpace((Split-Path $env:ITEM))';
    const script = `${folder}.ParseName((Split-Path -Leaf $env:ITEM)).InvokeVerb('properties'); Start-Sleep 3600`;
    outputOf('powershell', ['-NoProfile', '-Command', script], { env: { ITEM: path } }).catch((error: Error) =>
      console.error(`Can't show the properties of ${path}: ${error.message}`),
    );
  } else {
    await askFileManager('ShowItemProperties', path).catch((error: unknown) => {
      throw new Error('No file manager on this system can show file properties.', { cause: error });
    });
  }
}

/** The first value in the output of `reg query`. */
export function parseRegistryAnswer(answer: string): string | null {
  return /^\s+.+?\s{4}REG_\w+\s{4}(.*?)\r?$/m.exec(answer)?.[1] ?? null;
}

async function registryValue(hive: 'HKLM' | 'HKCU', key: string): Promise<string | null> {
  if (process.platform !== 'win32') return null;
  try {
    return parseRegistryAnswer(await outputOf('reg', ['query', `${hive}\\${key}`]));
  } catch {
    return null; // the key doesn't exist
  }
}

/**
 * Whether the package finds a trash on the item's own disk; else it would copy home, and delete without another look. It knows
 * disks by their numbers in the list of mounts, where Btrfs has others, and leaves out some places.
 */
async function hasOwnTrash(item: string): Promise<boolean> {
  const { dev } = await lstat(item);
  if (dev === (await lstat(homedir())).dev) return true;
  const number = `${(dev >> 8) & 0xfff}:${(dev & 0xff) | ((dev >>> 12) & 0xfff00)}`;
  const mounts = (await readFile('/proc/self/mountinfo', 'utf8')).split('\n').map((line) => line.split(' '));
  return mounts.some(
    ([, , id, , place = '']) => id === number && !/^\/(snap|var\/snap|run|sys|proc|dev)($|\/)/.test(place),
  );
}

/** Moves an item to the trash in the person's home, which may be on another disk. */
async function moveToOwnTrash(path: string): Promise<void> {
  await access(dirname(path), constants.W_OK); // else it could be copied, but not removed
  const trash = join(process.env['XDG_DATA_HOME'] || join(homedir(), '.local/share'), 'Trash');
  const name = randomUUID();
  for (const folder of ['files', 'info']) await mkdir(join(trash, folder), { recursive: true, mode: 0o700 });
  const copied = await copyToMove(path, join(trash, 'files', name));
  const date = new Date().toLocaleString('sv').replace(' ', 'T');
  const info = `[Trash Info]\nPath=${pathToFileURL(path).pathname}\nDeletionDate=${date}\n`;
  await writeFile(join(trash, 'info', `${name}.trashinfo`), info);
  await removeCopied(path, copied, 'the trash');
}

/** Moves an item to a trash. */
async function moveToTrash(path: string): Promise<void> {
  await lstat(path); // the package ignores missing files silently
  const item = resolve(path);
  if (process.platform === 'linux' && !(await hasOwnTrash(item))) return moveToOwnTrash(item);
  const { default: trash } = await import('trash');
  try {
    await trash(path, { glob: false });
  } catch (error) {
    // The failure is about what must stay, not about its place in the trash.
    delete (error as { dest?: string }).dest;
    // A trash belongs to each disk, and many have a top folder in which a person can't make theirs.
    if (process.platform !== 'linux' || (error as NodeJS.ErrnoException).syscall !== 'mkdir') throw error;
    await moveToOwnTrash(item);
  }
}

/** Calls that hand something to another program of the system. */
export const openCalls: Answers<
  'launch' | 'openExternal' | 'openPath' | 'revealPath' | 'showProperties' | 'registryValue' | 'trash'
> = {
  launch,
  async openExternal(url) {
    const address = new URL(url);
    if (!outsideSchemes.includes(address.protocol)) throw new Error(`Not a web address: ${url}`);
    await open(address.href);
  },
  async openPath(path) {
    await stat(path);
    await open(resolve(path));
  },
  async revealPath(path) {
    await stat(path);
    await reveal(resolve(path));
  },
  async showProperties(path) {
    await stat(path);
    await showProperties(resolve(path));
  },
  registryValue,
  async trash(path, successor) {
    await moveToTrash(path);
    // Not left to the window, which may end in between: a file that is missing goes for everybody with the next submit.
    if (successor) await rename(successor, path);
  },
};

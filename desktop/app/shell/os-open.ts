import { once } from 'node:events';
import { lstat, rename, stat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import type { Answers } from './answers.ts';
import { moveToLinuxTrash } from './linux-trash.ts';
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

/** Moves an item to a trash. */
async function moveToTrash(path: string): Promise<void> {
  await lstat(path); // the package ignores missing files silently
  if (process.platform === 'linux') return moveToLinuxTrash(resolve(path));
  const { default: trash } = await import('trash');
  await trash(path, { glob: false });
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

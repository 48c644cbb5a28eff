import { stat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Answers } from './answers.ts';
import { launch, outputOf } from './processes.ts';

const outsideSchemes = ['http:', 'https:', 'mailto:'];

/** The program and arguments that hand an address or a path to the system's own choice. */
function opener(target: string): [string, string[]] {
  if (process.platform === 'darwin') return ['open', [target]];
  if (process.platform === 'win32') return ['rundll32', ['url.dll,FileProtocolHandler', target]];
  return ['xdg-open', [target]];
}

/** Shows a file selected in its folder, where the desktop's file manager can do that. */
async function reveal(path: string): Promise<void> {
  if (process.platform === 'darwin') return launch('open', ['-R', path]);
  if (process.platform === 'win32') return launch('explorer.exe', [`/select,${path}`]);
  const address = pathToFileURL(path).href.replaceAll("'", '%27');
  const object = ['--dest=org.freedesktop.FileManager1', '--object-path=/org/freedesktop/FileManager1'];
  const method = ['--method=org.freedesktop.FileManager1.ShowItems', `['${address}']`, ''];
  try {
    await outputOf('gdbus', ['call', '--session', ...object, ...method]);
  } catch {
    // No file manager answers on the session's bus: its folder is the next best thing.
    await launch(...opener(dirname(path)));
  }
}

/** The key's first value in the answer of the system's registry reader. */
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

/** Calls that hand something to another program of the system. */
export const openCalls: Answers<'launch' | 'openExternal' | 'openPath' | 'revealPath' | 'registryValue' | 'trash'> = {
  launch,
  async openExternal(url) {
    const address = new URL(url);
    if (!outsideSchemes.includes(address.protocol)) throw new Error(`Not an address of the web: ${url}`);
    await launch(...opener(address.href));
  },
  async openPath(path) {
    await stat(path);
    await launch(...opener(resolve(path)));
  },
  async revealPath(path) {
    await stat(path);
    await reveal(resolve(path));
  },
  registryValue,
  async trash(path) {
    await stat(path); // the package passes over what doesn't exist
    const { default: trash } = await import('trash');
    await trash(path, { glob: false });
  },
};

import { pathExists } from '../files/file-system.ts';
import { joinPath, parentPath } from '../files/paths.ts';
import { environmentValue } from './environment.ts';
import { host } from './host.ts';
import { spawnCollect } from './spawn-collect.ts';

/** The first of these paths at which something is. */
export async function firstExisting(paths: string[]): Promise<string | null> {
  for (const path of paths) if (await pathExists(path)) return path;
  return null;
}

/** Beside the command that opens the editor lies the editor itself. */
async function besideCommand(): Promise<string[]> {
  try {
    const { stdout } = await spawnCollect('where', ['code']);
    const [command] = new TextDecoder().decode(stdout).split(/\r?\n/);
    return command ? [joinPath(parentPath(parentPath(command)), 'Code.exe')] : [];
  } catch {
    return []; // The command isn't on the search path.
  }
}

/** Finds the code editor: its program on Windows, its application on macOS. */
export async function findVsCode(): Promise<string | null> {
  const { platform } = host().boot;
  if (platform === 'darwin') return firstExisting(['/Applications/Visual Studio Code.app']);
  if (platform !== 'win32') return null;
  const usual: [string, ...string[]][] = [
    ['LOCALAPPDATA', 'Programs'],
    ['PROGRAMFILES'],
    ['USERPROFILE', 'AppData', 'Local', 'Programs'],
  ];
  return firstExisting([
    ...(await besideCommand()),
    ...usual.map(([base, ...folders]) => joinPath(environmentValue(base), ...folders, 'Microsoft VS Code', 'Code.exe')),
  ]);
}

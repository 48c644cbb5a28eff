import { host } from '../system/host.ts';
import { loadJsonFile, pathExists } from '../files/file-system.ts';
import { joinPath, tidyPath } from '../files/paths.ts';

export const GOOGLE_DRIVE_NAME = 'Google Drive';

/** The folder of a cloud-storage client on this machine. */
export interface CloudFolder {
  name: string;
  path: string;
}

/** What the Dropbox client says of its accounts, by kind of account. */
type DropboxInfo = Record<string, { root_path?: string; path?: string } | null>;

const accountNames: Record<string, string> = { business: 'Dropbox Business', personal: 'Dropbox Personal' };

export function dropboxAccounts(info: DropboxInfo): CloudFolder[] {
  const accounts = Object.entries(info);
  return accounts.flatMap(([kind, account]) => {
    const path = account?.root_path || account?.path;
    const name = accounts.length > 1 ? (accountNames[kind] ?? kind) : 'Dropbox';
    return path ? [{ name, path: tidyPath(path) }] : [];
  });
}

export async function findDropbox(): Promise<CloudFolder[]> {
  const { platform, env, home } = host().boot;
  const folder = platform === 'win32' ? joinPath(env['LOCALAPPDATA'] ?? '', 'Dropbox') : joinPath(home, '.dropbox');
  return dropboxAccounts((await loadJsonFile(joinPath(folder, 'info.json'))) as DropboxInfo);
}

export async function findGoogleDrive(): Promise<CloudFolder[]> {
  const { platform, home } = host().boot;
  const path = joinPath(home, 'Google Drive/My Drive');
  return platform === 'darwin' && (await pathExists(path)) ? [{ name: GOOGLE_DRIVE_NAME, path }] : [];
}

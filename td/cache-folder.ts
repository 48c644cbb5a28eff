import { homedir } from 'node:os';
import { join } from 'node:path';

/** The system's folder for caches. */
export function cacheFolder(env: NodeJS.ProcessEnv, platform = process.platform, home = homedir()): string {
  if (platform === 'darwin') return join(home, 'Library/Caches/Orvik/thumbnails');
  if (platform === 'win32') return join(env['LOCALAPPDATA'] ?? join(home, 'AppData/Local'), 'Orvik/thumbnails');
  return join(env['XDG_CACHE_HOME'] || join(home, '.cache'), 'orvik/thumbnails');
}

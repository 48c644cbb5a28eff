import { homedir } from 'node:os';
import { join } from 'node:path';

/** Where the system wants what can be made again. */
export function cacheFolder(env: NodeJS.ProcessEnv, platform = process.platform, home = homedir()): string {
  if (platform === 'darwin') return join(home, 'Library/Caches/Orvik/thumbnails');
  if (platform === 'win32') return join(env['LOCALAPPDATA'] ?? join(home, 'AppData/Local'), 'Orvik/thumbnails');
  return join(env['XDG_CACHE_HOME'] || join(home, '.cache'), 'orvik/thumbnails');
}

import { homedir } from 'node:os';
import { join } from 'node:path';

/** The folder in which programs keep the data of a user, without a program's own folder name. */
export function applicationData(
  home = homedir(),
  env: Record<string, string | undefined> = process.env,
  platform: string = process.platform,
): string {
  if (platform === 'darwin') return join(home, 'Library', 'Application Support');
  if (platform === 'win32') return env['APPDATA'] || join(home, 'AppData', 'Roaming');
  return env['XDG_CONFIG_HOME'] || join(home, '.config');
}

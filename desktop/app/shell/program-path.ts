import { existsSync } from 'node:fs';
import { win32 } from 'node:path';

/**
 * The full path of a program given by its name. Windows searches the working folder before PATH, where a downloaded
 * workspace could have a program of that name; other systems don't.
 */
export function programPath(
  command: string,
  { platform, env }: Pick<NodeJS.Process, 'platform' | 'env'> = process,
  exists: (path: string) => boolean = existsSync,
): string {
  if (platform !== 'win32' || /[\\/]/.test(command)) return command;
  const name = win32.extname(command) ? command : `${command}.exe`;
  const folders = (env['PATH'] ?? '').split(';').filter((folder) => win32.isAbsolute(folder));
  const systemFolder = win32.join(env['SystemRoot'] ?? 'C:\\Windows', 'System32');
  return (
    [...folders, systemFolder].map((folder) => win32.join(folder, name)).find(exists) ?? win32.join(systemFolder, name)
  );
}

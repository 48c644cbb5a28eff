import { chmodSync, renameSync, type PathLike } from 'node:fs';
import { pause } from './pause.ts';

const mostTries = 10;

/**
 * Renames a file to a name that another one may have. Windows refuses that where the other one is read-only, and while
 * some program has it open, which often lasts a moment only: a virus scanner, or another run that reads it.
 */
export function renameOver(from: PathLike, to: PathLike): void {
  for (let tries = 1; ; tries++) {
    try {
      return renameSync(from, to);
    } catch (error) {
      const isRefused = ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code!);
      if (process.platform !== 'win32' || !isRefused || tries === mostTries) throw error;
      makeWritable(to);
    }
    pause(tries * tries);
  }
}

function makeWritable(path: PathLike): void {
  try {
    chmodSync(path, 0o666);
  } catch {
    // It isn't there, or belongs to somebody else: the next try says so.
  }
}

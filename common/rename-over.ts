import { chmodSync, renameSync, statSync, type PathLike } from 'node:fs';
import { pause } from './pause.ts';

const mostTries = 10;

const isRefusal = (error: unknown): boolean =>
  ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code!);

/**
 * Renames a file to a name that another one may have. Windows refuses that where the other one is read-only, and while
 * some program has it open, which often lasts a moment only: a virus scanner, or another run that reads it.
 */
export function renameOver(from: PathLike, to: PathLike): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if (process.platform !== 'win32' || !isRefusal(error)) throw error;
    const { mode } = statSync(to, { throwIfNoEntry: false }) ?? {};
    if (mode !== undefined) chmodSync(to, 0o666);
    try {
      insist(from, to);
    } catch (refusal) {
      if (mode !== undefined) chmodSync(to, mode);
      throw refusal;
    }
  }
}

function insist(from: PathLike, to: PathLike): void {
  for (let tries = 1; ; tries++) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (!isRefusal(error) || tries === mostTries) throw error;
    }
    pause(tries * tries);
  }
}

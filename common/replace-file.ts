import { chmodSync, realpathSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { renameOver } from './rename-over.ts';
import { unlessRefused } from './unless-refused.ts';

/** A new name in the same folder. */
export function besideOf(path: string): string {
  // Not imported above: most runs of the back end replace nothing, and start faster without it.
  const ending = process.getBuiltinModule('node:crypto').randomBytes(4).toString('hex');
  return join(dirname(path), `.${basename(path).slice(0, 60)}.${ending}.tmp`);
}

/** Nobody knows a file by the name that it has until it is complete: the failure names it as it was to be called. */
export function namedAs(path: string, beside: string, error: unknown): Error {
  const failure = error as NodeJS.ErrnoException & { dest?: string };
  const known = (text: string | undefined): string | undefined => text?.replaceAll(beside, () => path);
  return Object.assign(failure, {
    message: known(failure.message),
    path: known(failure.path),
    dest: known(failure.dest),
  }) as Error;
}

/**
 * Writes beside the file, then renames: nobody reads half of it, and a failure on the way leaves the old one whole. A symlink
 * stays one, and the file keeps its mode.
 */
export function replaceFile(path: string, data: string | Uint8Array): void {
  const mode = statSync(path, { throwIfNoEntry: false })?.mode;
  const target = mode === undefined ? path : realpathSync(path);
  const beside = besideOf(target);
  try {
    writeFileSync(beside, data, { flush: true, mode });
    if (mode !== undefined) unlessRefused(() => chmodSync(beside, mode));
    renameOver(beside, target);
  } catch (error) {
    try {
      rmSync(beside, { force: true });
    } catch {
      // It would hide the first failure, which says what is wrong.
    }
    throw namedAs(target, beside, error);
  }
}

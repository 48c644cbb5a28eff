import { homedir } from 'node:os';
import { isAbsolute, join, relative, resolve, sep } from 'node:path';
import { Failure } from './failure.ts';

/** A folder as it was given, "~" included, as an absolute path. */
export function absolute(folder: string): string {
  return resolve(folder === '~' || folder.startsWith('~/') ? join(homedir(), folder.slice(1)) : folder);
}

/**
 * A path inside the root, as it was given, in the form in which it is stored: relative, with "/" between the names.
 * The root itself is "". What leads out of the root, or into the store, is refused.
 */
export function inside(root: string, path: string): string {
  const full = isAbsolute(path) ? resolve(path) : resolve(root, path);
  const found = relative(root, full);
  if (isAbsolute(found) || found === '..' || found.startsWith(`..${sep}`))
    throw new Failure('refused', `"${path}" lies outside the workspace.`);
  const inner = sep === '/' ? found : found.split(sep).join('/');
  if (inner === '.orvik' || inner.startsWith('.orvik/'))
    throw new Failure('refused', `"${path}" belongs to the store of the workspace.`);
  return inner;
}

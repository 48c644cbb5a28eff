import { cmdCheckout } from '../backend/index.ts';
import { checkAccess, lstatTolerant, makeWritable, statPath } from '../core/index.ts';

/** Whether the person may write a file, and nothing marks it as read-only. */
async function isWritable(path: string): Promise<boolean> {
  const status = await statPath(path).catch(() => undefined);
  return status !== undefined && (status.mode & 0o200) !== 0 && checkAccess(path).writable;
}

/**
 * Checks a file out that is there and marked as read-only, so that it can be written and is in a changelist. Says whether
 * it was one.
 */
export async function claimForWriting(workdir: string, path: string): Promise<boolean> {
  if (!(await lstatTolerant(path)) || (await isWritable(path))) return false;
  // Without a server the file can be written all the same; whether that works, the writing itself decides.
  await cmdCheckout({ workdir, files: [path] }).catch(() => undefined);
  await makeWritable(path).catch(() => undefined);
  return true;
}

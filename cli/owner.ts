import { existsSync, lstatSync, statSync } from 'node:fs';
import { homedir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { applicationData } from './app-data.ts';
import { absolute, storeName } from './paths.ts';

/**
 * For a command that root runs, as with `sudo`: from here on it works as the owner of the folder that it is about, so that
 * nothing is left behind that its owner can't change. Settings and sign-in are then those of that user as well.
 */
export function workAsOwner(folder: string): void {
  const { uid, gid } = ownerOf(absolute(folder));
  if (uid) become(uid, gid);
  if (ownerOf(applicationData()).uid === uid) return;
  delete process.env['XDG_CONFIG_HOME'];
  delete process.env['HOME'];
  process.env['HOME'] = homeOf();
}

/** A store that exists decides, otherwise the nearest folder that does. */
function ownerOf(folder: string): { uid: number; gid: number } {
  const store = join(folder, storeName);
  if (existsSync(store)) return lstatSync(store);
  return existsSync(folder) ? statSync(folder) : ownerOf(dirname(folder));
}

function become(uid: number, gid: number): void {
  try {
    process.seteuid!(uid);
    const user = accountOf();
    process.seteuid!(0);
    if (user) process.initgroups!(uid, user.gid);
    else process.setgroups!([gid]);
    process.setgid!(user?.gid ?? gid);
    process.setuid!(uid);
  } catch {
    // In some containers root can't become somebody else, or only a few users exist.
  }
}

/** The account that this process works for; some users have none. */
function accountOf(): ReturnType<typeof userInfo> | undefined {
  try {
    return userInfo();
  } catch {
    return undefined;
  }
}

function homeOf(): string {
  try {
    return homedir();
  } catch {
    return '/';
  }
}

import { existsSync, lstatSync, statSync } from 'node:fs';
import { homedir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { applicationData } from './app-data.ts';
import { rootsWork } from './files.ts';
import { absolute, storeName } from './paths.ts';

/**
 * For a command that root runs, as with `sudo`: from here on it works as the owner of the folder that it is about, so that
 * nothing is left behind that its owner can't change. Settings and sign-in are then those of that user as well.
 */
export function workAsOwner(folder: string): void {
  const uid = ownerOf(absolute(folder));
  rootsWork.isOwn = !uid;
  if ((uid && !become(uid)) || ownerOf(applicationData()) === uid) return;
  delete process.env['XDG_CONFIG_HOME'];
  delete process.env['HOME'];
  process.env['HOME'] = homedir();
}

/** A store that exists decides, otherwise the nearest folder that does. */
function ownerOf(folder: string): number {
  const store = join(folder, storeName);
  if (existsSync(store)) return lstatSync(store).uid;
  return existsSync(folder) ? statSync(folder).uid : ownerOf(dirname(folder));
}

/**
 * False where that can't be: in some containers root can't become somebody else, and whoever owns the folder outside has
 * no account inside, so no settings and no sign-in either.
 */
function become(uid: number): boolean {
  try {
    process.seteuid!(uid);
    const user = accountOf();
    process.seteuid!(0);
    if (!user) return false;
    process.initgroups!(uid, user.gid);
    process.setgid!(user.gid);
    process.setuid!(uid);
    return true;
  } catch {
    return false;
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

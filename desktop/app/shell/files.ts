import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { DirEntry, FileStatus, HostSyncCall } from '../shared/bridge.ts';
import type { Answers, SyncAnswers } from './answers.ts';
import { isPackageFolder } from './system/macos.ts';

function status(stats: fs.Stats): FileStatus {
  const { size, mode, mtimeMs, ctimeMs, birthtimeMs } = stats;
  return {
    isFile: stats.isFile(),
    isDirectory: stats.isDirectory(),
    isSymbolicLink: stats.isSymbolicLink(),
    size,
    mode,
    mtimeMs,
    ctimeMs,
    birthtimeMs,
  };
}

/** Whether reading could block or never end, as with pipes and devices. */
export const isEndless = (stats: fs.Stats): boolean => !stats.isFile() && !stats.isDirectory();

export function refuseEndless(path: string, stats = fs.statSync(path)): void {
  if (isEndless(stats)) throw Object.assign(new Error(`ENXIO: no file, open '${path}'`), { code: 'ENXIO', path });
}

function lstatOrNull(path: string): FileStatus | null {
  try {
    return status(fs.lstatSync(path));
  } catch {
    return null;
  }
}

function dirEntry(entry: fs.Dirent): DirEntry {
  const isDirectory = entry.isDirectory();
  return {
    name: entry.name,
    isDirectory,
    isSymbolicLink: entry.isSymbolicLink(),
    isPackage: isDirectory && isPackageFolder(entry.name),
  };
}

/** Writes beside the file, then renames, so that a failure on the way leaves the old file whole. */
export function replaceFile(path: string, data: string | Uint8Array): void {
  let target = path;
  let mode: number | undefined;
  try {
    target = fs.realpathSync(path);
    mode = fs.statSync(target).mode;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  const beside = join(dirname(target), `.${basename(target)}.${randomBytes(4).toString('hex')}.tmp`);
  try {
    fs.writeFileSync(beside, data, { flush: true, mode });
    if (mode !== undefined) fs.chmodSync(beside, mode);
    fs.renameSync(beside, target);
  } catch (error) {
    fs.rmSync(beside, { force: true });
    throw error;
  }
}

/** File calls that pages can also make synchronously. */
export const fileCalls: SyncAnswers<HostSyncCall> = {
  access(path, mode) {
    try {
      fs.accessSync(path, { exists: fs.constants.F_OK, read: fs.constants.R_OK, write: fs.constants.W_OK }[mode]);
      return true;
    } catch {
      return false;
    }
  },
  stat: (path) => status(fs.statSync(path)),
  lstat: (path) => status(fs.lstatSync(path)),
  readDir: (path) => fs.readdirSync(path, { withFileTypes: true }).map(dirEntry),
  realPath: (path) => fs.realpathSync.native(path),
  makeDir: (path, mode) => void fs.mkdirSync(path, { recursive: true, mode }),
  readHead(path, count) {
    refuseEndless(path);
    const file = fs.openSync(path, 'r');
    try {
      const head = Buffer.alloc(count);
      let filled = 0;
      for (let read = -1; read && filled < count; filled += read)
        read = fs.readSync(file, head, filled, count - filled, null);
      return head.toString('base64', 0, filled);
    } finally {
      fs.closeSync(file);
    }
  },
  readText(path) {
    refuseEndless(path);
    return fs.readFileSync(path, 'utf8');
  },
  writeFile(path, data, how = 'plain') {
    const content = 'text' in data ? data.text : Buffer.from(data.base64, 'base64');
    if (how === 'replace') replaceFile(path, content);
    else {
      const there = fs.statSync(path, { throwIfNoEntry: false });
      if (there) refuseEndless(path, there);
      fs.writeFileSync(path, content, { flag: { plain: 'w', create: 'wx', append: 'a' }[how] });
    }
  },
  rename: (from, to) => fs.renameSync(from, to),
  remove: (path, options) => fs.rmSync(path, options),
};

export const manyFilesCalls: SyncAnswers<'lstatMany'> = {
  lstatMany: (paths) => paths.map(lstatOrNull),
};

/** File calls that may take long. */
export const longFileCalls: Answers<'hasMoreEntriesThan' | 'copy' | 'makeWritable'> = {
  async hasMoreEntriesThan(path, count) {
    let seen = 0;
    for await (const _entry of await fs.promises.opendir(path)) if (++seen > count) return true;
    return false;
  },
  copy: (from, to) => fs.promises.cp(from, to, { recursive: true, verbatimSymlinks: true }),
  async makeWritable(path) {
    const { mode } = await fs.promises.stat(path);
    await fs.promises.chmod(path, mode | fs.constants.S_IWUSR);
  },
};

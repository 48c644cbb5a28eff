import { chmodSync, closeSync, fdatasyncSync, fsync, fsyncSync, openSync, statSync, type PathLike } from 'node:fs';

/** Windows brings a file to the disk only for somebody who may change it. */
function openToSync(path: PathLike): number {
  if (process.platform !== 'win32') return openSync(path, 'r');
  const { mode } = statSync(path);
  if (mode & 0o200) return openSync(path, 'r+');
  chmodSync(path, 0o600);
  try {
    return openSync(path, 'r+');
  } finally {
    chmodSync(path, mode);
  }
}

export function syncFile(path: string): void {
  const file = openToSync(path);
  try {
    fdatasyncSync(file);
  } finally {
    closeSync(file);
  }
}

/** Some network disks can't fsync a folder. Then it has to do without. */
const isImpossible = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === 'EINVAL';

/** Fsyncs a folder, so that new and renamed files in it survive a crash. Windows needs no such call and has none. */
export function syncFolder(folder: string): void {
  if (process.platform === 'win32') return;
  const file = openSync(folder, 'r');
  try {
    fsyncSync(file);
  } catch (error) {
    if (!isImpossible(error)) throw error;
  } finally {
    closeSync(file);
  }
}

/** Makes Node's thread pool larger than its usual 4 threads. Has no effect once the pool has been used. */
export const widenPool = (): unknown => (process.env['UV_THREADPOOL_SIZE'] ??= '16');

/** Systems limit the open files of a process, often to 1,024. */
const mostOpen = 500;

/**
 * Fsyncs many files or folders at the same time. The disk combines them, so it takes little longer than a single one.
 */
export async function syncAll(paths: Iterable<PathLike>): Promise<void> {
  widenPool();
  const rest = [...paths];
  while (rest.length) {
    const waits = rest.splice(0, mostOpen).map(syncLater);
    await Promise.allSettled(waits);
    await Promise.all(waits);
  }
}

async function syncLater(path: PathLike): Promise<void> {
  const file = openToSync(path);
  try {
    await new Promise<void>((resolve, reject) =>
      fsync(file, (error) => (error && !isImpossible(error) ? reject(error) : resolve())),
    );
  } finally {
    closeSync(file);
  }
}

/** Like `syncFolder`, for many. */
export async function syncFolders(folders: Iterable<string>): Promise<void> {
  if (process.platform !== 'win32') await syncAll(folders);
}

/** Flushes the whole file system that holds the folder. Only Linux has a command for it; false elsewhere. */
export function syncDisk(folder: string): boolean {
  // Not imported above: it loads slowly, and most runs never get here.
  const { spawnSync } = process.getBuiltinModule('node:child_process');
  return process.platform === 'linux' && spawnSync('sync', ['-f', folder], { stdio: 'ignore' }).status === 0;
}

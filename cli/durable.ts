import { closeSync, fdatasyncSync, fsync, fsyncSync, openSync } from 'node:fs';

export function syncFile(path: string): void {
  const file = openSync(path, 'r');
  try {
    fdatasyncSync(file);
  } finally {
    closeSync(file);
  }
}

/** Makes the names in a folder durable. Windows does that by itself and can't open a folder. */
export function syncFolder(folder: string): void {
  if (process.platform === 'win32') return;
  const file = openSync(folder, 'r');
  try {
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

/** Lets so much be done beside this thread. Read when the first of it begins. */
export const widenPool = (): unknown => (process.env['UV_THREADPOOL_SIZE'] ??= '16');

/** A process may not have many more files open. */
const mostOpen = 500;

/**
 * Makes many files durable, or the names in many folders, in little more time than one takes: the disk writes together
 * what waits for it together. This thread can do something else meanwhile.
 */
export async function syncAll(paths: Iterable<string>): Promise<void> {
  widenPool();
  const rest = [...paths];
  while (rest.length) {
    const waits = rest.splice(0, mostOpen).map(syncLater);
    await Promise.allSettled(waits);
    await Promise.all(waits);
  }
}

async function syncLater(path: string): Promise<void> {
  const file = openSync(path, 'r');
  try {
    await new Promise<void>((resolve, reject) => fsync(file, (error) => (error ? reject(error) : resolve())));
  } finally {
    closeSync(file);
  }
}

/** The same for folders. Windows keeps their names safe by itself and can't open one. */
export async function syncFolders(folders: Iterable<string>): Promise<void> {
  if (process.platform !== 'win32') await syncAll(folders);
}

/** Makes everything on the disk of the folder durable at once, where the system has a command for it. */
export function syncDisk(folder: string): boolean {
  // Loaded here, since most runs never need it and it takes long.
  const { spawnSync } = process.getBuiltinModule('node:child_process');
  return process.platform === 'linux' && spawnSync('sync', ['-f', folder], { stdio: 'ignore' }).status === 0;
}

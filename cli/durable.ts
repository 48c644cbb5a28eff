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

/** So many waits for the disk overlap. It writes what they wait for together. */
const lanes = 16;

/** Makes many files durable, or the names in many folders, in little more time than one takes. */
export async function syncAll(paths: Iterable<string>): Promise<void> {
  // Read when the first thread starts that waits for a disk; no run has done so before.
  process.env['UV_THREADPOOL_SIZE'] ??= `${lanes}`;
  const rest = [...paths].values();
  const lane = async (): Promise<void> => {
    for (const path of rest) {
      const file = openSync(path, 'r');
      try {
        await new Promise<void>((resolve, reject) => fsync(file, (error) => (error ? reject(error) : resolve())));
      } finally {
        closeSync(file);
      }
    }
  };
  await Promise.all(Array.from({ length: lanes }, lane));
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

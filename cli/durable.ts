import { closeSync, fdatasyncSync, fsyncSync, openSync } from 'node:fs';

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

/** Makes everything on the disk of the folder durable at once, where the system has a command for it. */
export function syncDisk(folder: string): boolean {
  // Loaded here, since most runs never need it and it takes long.
  const { spawnSync } = process.getBuiltinModule('node:child_process');
  return process.platform === 'linux' && spawnSync('sync', ['-f', folder], { stdio: 'ignore' }).status === 0;
}

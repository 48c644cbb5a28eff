import { existsSync } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { outputOf } from '../shell/processes.ts';

const replaced = (folder: string): string => `${folder}.replaced`;

/** Puts one program folder in the place of another. When that fails half way, the old one returns. */
export async function swapProgramFolder(current: string, next: string): Promise<void> {
  await rm(replaced(current), { recursive: true, force: true });
  await rename(current, replaced(current));
  try {
    await rename(next, current);
  } catch (error) {
    await rename(replaced(current), current);
    throw error;
  }
}

/** Removes the program that the last update has replaced; it may still have been running then. */
export async function removeReplaced(folder: string): Promise<void> {
  if (existsSync(replaced(folder))) await rm(replaced(folder), { recursive: true, force: true });
}

/** Unpacks a checked archive beside the program and changes over to it. */
export async function installUpdate(archive: string, program: string): Promise<void> {
  const unpacked = `${program}.new`;
  await rm(unpacked, { recursive: true, force: true });
  await mkdir(unpacked, { recursive: true });
  try {
    await outputOf('tar', ['-xf', archive, '-C', unpacked]);
    // An archive holds the program's folder, or its content.
    const names = await readdir(unpacked);
    await swapProgramFolder(program, names.length === 1 ? join(unpacked, names[0]!) : unpacked);
  } finally {
    await rm(unpacked, { recursive: true, force: true });
  }
}

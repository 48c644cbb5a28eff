// The window's road to the disk. Failures keep the system's `code`, `path` and `syscall`.
import type { FileStatus } from '../../../app/shared/bridge.ts';
import { errorToMessage } from '../../backend/index.ts';
import { host } from '../system/host.ts';
import { fromBase64, toBase64 } from './base64.ts';
import { basename, tidyPath } from './paths.ts';
import { isProtectedPath } from './protected-paths.ts';

export type { FileStatus };

/** Whether files are reached without a detour through slower means. The desktop shell always gives direct access. */
export const hasDirectFileSystem = (): boolean => true;

export function pathExists(path: string): Promise<boolean> {
  return host()
    .call('access', path, 'exists')
    .catch(() => false);
}

function canAccess(path: string, mode: 'exists' | 'read' | 'write'): boolean {
  try {
    return host().callSync('access', path, mode);
  } catch {
    return false;
  }
}

export function fileExistsSync(path: string): boolean {
  return canAccess(path, 'exists');
}

export function checkAccess(path: string): { readable: boolean; writable: boolean } {
  return { readable: canAccess(path, 'read'), writable: canAccess(path, 'write') };
}

/** Links are followed. */
export function statPath(path: string): Promise<FileStatus> {
  return host().call('stat', path);
}

export function statPathSync(path: string): FileStatus {
  return host().callSync('stat', path);
}

export function isDirectoryPath(path: string): Promise<boolean> {
  return statPath(path).then(
    (status) => status.isDirectory,
    () => false,
  );
}

const lockedSystemFiles = ['pagefile.sys', 'hiberfil.sys', 'swapfile.sys', 'system volume information'];

/** Failures that make an entry count as missing: gone, in use, or not ours to see. */
export function isIgnorableStatError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false;
  const { code, path, syscall } = error as { code?: unknown; path?: unknown; syscall?: unknown };
  if (['ENOENT', 'EBUSY', 'EPERM', 'EACCES'].includes(code as string)) return true;
  if (code === 'EINVAL' && typeof path === 'string') return lockedSystemFiles.includes(basename(path).toLowerCase());
  return code === 'UNKNOWN' && (syscall === 'lstat' || syscall === 'stat');
}

/** The status of the entry itself, or nothing where it counts as missing. */
export function lstatTolerant(path: string): Promise<FileStatus | null> {
  return host()
    .call('lstat', path)
    .catch((error: unknown) => {
      if (isIgnorableStatError(error)) return null;
      throw error;
    });
}

/** The same for many entries in one request. Whatever can't be read counts as missing. */
export function lstatMany(paths: string[]): Promise<(FileStatus | null)[]> {
  return host().call('lstatMany', paths);
}

type Mode = number | { mode?: number };
const modeNumber = (mode: Mode): number => (typeof mode === 'number' ? mode : (mode.mode ?? 0o777));

/** Makes the folder and every missing parent. */
export function makeDir(path: string, mode: Mode = 0o777): Promise<void> {
  return host().call('makeDir', path, modeNumber(mode));
}

/** Makes a folder that something is put into, unless it is there: a workspace also shows those that only its server has. */
export async function makeDirIfMissing(path: string): Promise<void> {
  if (!(await pathExists(path))) await makeDir(path);
}

export function makeDirSync(path: string, mode: Mode = 0o777): void {
  host().callSync('makeDir', path, modeNumber(mode));
}

export function loadFile(path: string): Promise<Uint8Array> {
  return host().readFile(path);
}

/** At most the first `count` bytes. */
export async function readFileHead(path: string, count: number): Promise<Uint8Array> {
  return fromBase64(await host().call('readHead', path, count));
}

export function loadFileHead(path: string, count: number): Uint8Array {
  return fromBase64(host().callSync('readHead', path, count));
}

export function loadTextFile(path: string): Promise<string> {
  return host().call('readText', path);
}

export function loadTextFileSync(path: string): string {
  return host().callSync('readText', path);
}

export async function loadJsonFile<T = unknown>(path: string): Promise<T> {
  return JSON.parse(await loadTextFile(path)) as T;
}

export function loadJsonFileSync<T = unknown>(path: string): T {
  const text = loadTextFileSync(path);
  try {
    return JSON.parse(text) as T;
  } catch (error) {
    throw new Error(`failed to parse JSON file at "${path}": ${errorToMessage(error)}`, { cause: error });
  }
}

const asPayload = (data: string | Uint8Array): { text: string } | { base64: string } =>
  typeof data === 'string' ? { text: data } : { base64: toBase64(data) };

/** Replaces the whole file in one step: whoever reads it meets the old content or the new, never half of it. */
export function saveFile(path: string, data: string | Uint8Array): Promise<void> {
  return host().call('writeFile', path, asPayload(data), 'replace');
}

/** Replaces a file of a store. Those come from anywhere: a link in its place goes, and what it leads to stays as it is. */
export async function saveStoreFile(path: string, data: string): Promise<void> {
  if ((await lstatTolerant(path))?.isSymbolicLink) await deleteFileForced(path);
  await saveFile(path, data);
}

/** Writes a new file; rejects with EEXIST when something of that name is there. */
export function createFile(path: string, data: string | Uint8Array): Promise<void> {
  return host().call('writeFile', path, asPayload(data), 'create');
}

/** Adds to the end of a file, which need not exist yet. */
export function appendToFile(path: string, text: string): Promise<void> {
  return host().call('writeFile', path, { text }, 'append');
}

/** Lets the person write a file of theirs; its other rights stay. */
export function makeWritable(path: string): Promise<void> {
  return host().call('makeWritable', path);
}

/** Where a link leads, as it stands there; nothing for any other file. */
export async function readLink(path: string): Promise<string | undefined> {
  return (await lstatTolerant(path))?.isSymbolicLink ? host().call('readLink', path) : undefined;
}

/** The path without any link in it; rejects when nothing is there. */
export async function realPath(path: string): Promise<string> {
  return tidyPath(await host().call('realPath', path));
}

export function saveFileSync(path: string, data: string | Uint8Array): void {
  host().callSync('writeFile', path, asPayload(data), 'replace');
}

function toJson(path: string, value: unknown): string {
  try {
    const text = JSON.stringify(value, null, 2) as string | undefined;
    if (text === undefined) throw new Error('there is nothing to write');
    return text;
  } catch (error) {
    throw new Error(`failed to stringify data for JSON file at "${path}": ${errorToMessage(error)}`, {
      cause: error,
    });
  }
}

export async function saveJsonFile(path: string, value: unknown): Promise<void> {
  await saveFile(path, toJson(path, value));
}

export function saveJsonFileSync(path: string, value: unknown): void {
  saveFileSync(path, toJson(path, value));
}

export function listDirNamesSync(folder: string): string[] {
  return host()
    .callSync('readDir', folder)
    .map((entry) => entry.name);
}

export function renamePath(from: string, to: string): Promise<void> {
  return host().call('rename', from, to);
}

export function renamePathSync(from: string, to: string): void {
  host().callSync('rename', from, to);
}

async function removeIfThere(path: string, recursive: boolean): Promise<void> {
  try {
    await host().call('remove', path, { recursive });
  } catch (error) {
    if ((error as { code?: string }).code !== 'ENOENT') throw error;
  }
}

export function deleteFileForced(path: string): Promise<void> {
  return removeIfThere(path, false);
}

function refuseProtected(path: string): void {
  if (isProtectedPath(path)) throw new Error(`refused to delete ${path}`);
}

/** Deletes a file, or a folder with all that is in it. */
export async function deletePathTree(path: string): Promise<void> {
  refuseProtected(path);
  await removeIfThere(path, true);
}

/** Renames an item, or copies it to another disk and deletes it here. */
export async function movePath(from: string, to: string): Promise<void> {
  try {
    await renamePath(from, to);
  } catch (error) {
    if ((error as { code?: string }).code !== 'EXDEV') throw error;
    refuseProtected(from);
    await host().call('moveToOtherDisk', from, to);
  }
}

export function toFileUrl(path: string): string {
  const place = tidyPath(path).replace(/^(?!\/)/, '/');
  const url = encodeURI(place.toWellFormed()).replaceAll('?', '%3F').replaceAll('#', '%23');
  // A Windows share carries its server at the front already.
  return `file:${url.startsWith('//') ? '' : '//'}${url}`;
}

import { launcher } from './launcher.ts';

let executable: string | undefined;

/** Fixes the back end's path; without one, the next call searches `PATH` again. */
export function setExecutablePath(path: string | undefined): void {
  executable = path;
}

export async function isExecutableFile(path: string): Promise<boolean> {
  try {
    const { isFile, mode } = await launcher().stat(path);
    return isFile && (launcher().platform === 'win32' || (mode & 0o111) !== 0);
  } catch {
    return false; // Nothing there, or nothing that we may look at.
  }
}

/** The back end's path. What the search finds is kept; a failed search is made again by the next call. */
export async function findExecutable(): Promise<string | undefined> {
  if (executable) return executable;
  const { platform, searchPath, joinNative } = launcher();
  const windows = platform === 'win32';
  // Whatever lies in the current folder must never run in the back end's place, so only absolute folders count.
  const folders = searchPath.split(windows ? ';' : ':').filter((folder) => /^([a-z]:)?[\\/]/i.test(folder));
  for (const folder of folders)
    for (const extension of windows ? ['.exe', '.com'] : ['']) {
      const candidate = joinNative(folder, `orvik${extension}`);
      if (await isExecutableFile(candidate)) return (executable = candidate);
    }
  return undefined;
}

export const getExecutablePath = findExecutable;

/**
 * Whether the system refuses to set the mode or the times of a file. That is for its owner alone, and on some network disks for
 * nobody: there all files belong to somebody else, or have no modes.
 */
export const isSettingRefused = (error: unknown): boolean =>
  ['EPERM', 'ENOTSUP'].includes((error as NodeJS.ErrnoException).code!);

/** Sets a mode or times. Where that is refused, the file keeps its own. */
export function unlessRefused(set: () => void): void {
  try {
    set();
  } catch (error) {
    if (!isSettingRefused(error)) throw error;
  }
}

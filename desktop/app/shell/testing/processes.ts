import { until } from '../../../../test/until.ts';
/** The id of a process while that runs. */
function running(pid: number): number | undefined {
  try {
    process.kill(pid, 0);
    return pid;
  } catch {
    return undefined;
  }
}

/** Resolves when no process has this id any more. */
export const untilGone = (pid: number): Promise<void> => until(() => running(pid), undefined);

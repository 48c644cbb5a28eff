import { until } from './until.ts';

function isGone(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return false;
  } catch {
    return true;
  }
}

/** Resolves when no process has this id any more. */
export const untilGone = (pid: number): Promise<void> => until(() => isGone(pid), true, `Process ${pid} still runs.`);

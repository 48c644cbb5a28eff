import { setTimeout as sleep } from 'node:timers/promises';

export async function until(isSo: () => boolean, complaint: string): Promise<void> {
  for (let tries = 0; !isSo(); tries++) {
    if (tries === 200) throw new Error(complaint);
    await sleep(50);
  }
}

function isGone(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return false;
  } catch {
    return true;
  }
}

/** Resolves when no process has this id any more. */
export const untilGone = (pid: number): Promise<void> => until(() => isGone(pid), `Process ${pid} still runs.`);

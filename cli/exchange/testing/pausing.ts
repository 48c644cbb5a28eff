import { bring } from '../bring.ts';
import { openWork, type Work } from '../agreement/work.ts';
import { pause } from '../../../common/pause.ts';

/** Syncs, and acts when the sync comes to a file: those before it are in the workspace by then. */
export function syncPausing(work: Work, change: number, file: string, act: () => void): Promise<unknown> {
  return bring(
    work,
    { change },
    {
      versions: 'rebase',
      report: (step) => {
        if ('currentFile' in step && step.currentFile === file) act();
        // A sync reports a few files a second only.
        else pause(150);
      },
    },
  );
}

// As a program of its own: crashes there.
if (import.meta.main) {
  const [workdir = '', change, file = ''] = process.argv.slice(2);
  await syncPausing(openWork({ workdir }), Number(change), file, () => process.kill(process.pid, 'SIGKILL'));
}

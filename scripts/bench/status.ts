// How long the window stands still while the status of 100,000 new files arrives, against one of ten.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startProgram, type Program } from '../../test/e2e/program.ts';
import { makeWorkspace } from '../../test/e2e/workspace.ts';
import type { BenchRow } from '../bench.ts';

const ROUNDS = 3;
const FILES_A_FOLDER = 1000;

/** Does something in the page, and gives the longest time in which nothing else had its turn, in milliseconds. */
export const standstillDuring = (act: string): string => `(async () => {
  const { port1, port2 } = new MessageChannel();
  let [last, longest, over] = [performance.now(), 0, false];
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (!over) port2.postMessage(0);
  };
  port2.postMessage(0);
  ${act};
  // The views follow the news.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  over = true;
  return longest;
})()`;

/** Runs a command on a workspace, from within the page. */
export const invoke = (command: string, workdir: string): string =>
  `await __orvikAgentControl__.invoke('${command}', { workdir: ${JSON.stringify(workdir)} })`;

/** Opens a workspace with this many new files, and closes it when the work is done. */
export async function withNewFiles<T>(
  files: number,
  work: (page: Program['page'], workdir: string) => Promise<T>,
): Promise<T> {
  const workspace = makeWorkspace({});
  workspace.orvik('track', '.');
  for (let i = 0; i < files; i++) {
    const folder = join(workspace.workdir, `set ${Math.floor(i / FILES_A_FOLDER)}`);
    if (i % FILES_A_FOLDER === 0) mkdirSync(folder);
    writeFileSync(join(folder, `albedo ${i}.png`), '');
  }
  const program = await startProgram({ folder: workspace.folder, workspace: workspace.workdir });
  try {
    const count = "globalThis.__orvikAgentControl__?.getState('app.workspace').realChangeCount";
    await program.page.waitForFunction(`${count} >= ${files}`, undefined, { polling: 1000, timeout: 300_000 });
    return await work(program.page, workspace.workdir);
  } finally {
    await program.stop();
    workspace.remove();
  }
}

/** Other programs only ever make it longer, so the round that they disturbed least counts. */
const scanned = (files: number): Promise<number> =>
  withNewFiles(files, async (page, workdir) => {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++)
      times.push(await page.evaluate<number>(standstillDuring(invoke('workspace.refresh-status', workdir))));
    return Math.min(...times);
  });

export async function bench(): Promise<BenchRow[]> {
  const [ours, reference] = [await scanned(100_000), await scanned(10)];
  const what = 'longest standstill of the window while a status of 100,000 changes arrives';
  return [{ what, ours, reference, ratio: ours / reference, unit: 'ms' }];
}

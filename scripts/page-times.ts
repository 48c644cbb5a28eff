import type { Page } from 'playwright-core';

/** A script that does something in a page, and gives the milliseconds until its effect is there. */
export const timed = (act: string, isDone: string): string => `(async () => {
  const start = performance.now();
  ${act};
  while (!(${isDone})) await new Promise(requestAnimationFrame);
  return performance.now() - start;
})()`;

interface TraceEvent {
  name: string;
  ph: string;
  pid: number;
  tid: number;
  /** Microseconds that the thread itself has worked. */
  tdur?: number;
  args?: { name?: string };
}

/**
 * The longest task of a page's main thread during an action, in milliseconds: so long the page is blocked. Counts CPU
 * time, so that other programs don't matter.
 */
export async function standstill(page: Page, act: () => Promise<unknown>): Promise<number> {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ['toplevel'] });
  await act();
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as { traceEvents: TraceEvent[] };
  const threadOf = ({ pid, tid }: TraceEvent): string => `${pid} ${tid}`;
  const pages = new Set(
    traceEvents.filter(({ name, args }) => name === 'thread_name' && args?.name === 'CrRendererMain').map(threadOf),
  );
  const tasks = traceEvents.filter(
    (event) => event.name === 'ThreadControllerImpl::RunTask' && pages.has(threadOf(event)),
  );
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000;
}

import { appendFileSync } from 'node:fs';
import { join } from 'node:path';
import { manifest } from '../shared/manifest.ts';
import { showWarning } from '../shell/dialogs.ts';
import type { HostContext } from './host-context.ts';
import { getErrorMessage } from './host-files.ts';

/** Appends an entry with the time in milliseconds since the epoch. */
function appendCrash({ crashFolder }: HostContext, text: string): void {
  try {
    appendFileSync(join(crashFolder, 'crash.log'), `${Date.now().toLocaleString()}: ${text}\n`);
  } catch (error) {
    console.error(`Couldn't write crash.log: ${getErrorMessage(error)}`);
  }
}

/** An uncaught error is logged and shown, and the host goes on; a signal ends it. */
export function handleCrashes(context: HostContext, endAtOnce: (code: number) => void): void {
  process.on('uncaughtException', (error: unknown) => {
    const message = getErrorMessage(error);
    appendCrash(context, `${String(error)}\n${(error as Error | undefined)?.stack ?? ''}`);
    const title = `Error while loading ${manifest.productName}`;
    console.error(`${title}: ${message}`);
    if (context.scriptMode || process.env['NODE_ENV'] === 'test') return;
    showWarning(title, message).catch(() => {}); // the line above has told it already
  });
  // EPIPE: logging it would write to the closed output again, without end.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
  for (const signal of ['SIGABRT', 'SIGTERM'] as const) {
    process.on(signal, () => {
      appendCrash(context, `Received ${signal} signal. exit(-1)`);
      endAtOnce(-1);
    });
  }
}

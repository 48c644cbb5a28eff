import type { MatSnackBar } from '@angular/material/snack-bar';
import { errorToFullMessage, errorToMessage } from '../../backend/index.ts';
import { keepBusy } from '../overlay/keep-busy.ts';
import { UserMessageKind } from '../log/user-message-log.ts';
import type { LoadingOverlayService } from '../overlay/loading-overlay.service.ts';
import { showSnackbarsInTurn } from '../view/snackbars.ts';
import { type News, newsOf } from '../workdir-value.ts';
import type { StreamedBody } from './streamed-command.ts';

/** What the overlay shows of a run. What is left out stays as it stands. */
export interface RunProgress {
  message?: string;
  /** The message gives up its beginning when it is too long. */
  truncateMessage?: boolean;
  /** From 0 to 1; null while nothing is known. */
  progress?: number | null;
}

export interface RunHooks {
  /** Words a failure in place of its usual text; without words nothing is shown. */
  onError?(error: unknown): string | undefined;
  /** Words what went well. */
  onSuccess?(reply: StreamedBody): string | undefined;
  /** Goes on under the same overlay once the run is over, however it went. Its own failure is only shown. */
  afterwards?(result: RunResult): Promise<void>;
  /** Shown when nothing was run. */
  unconfirmed?: string;
}

/** A run went well when there is a reply. */
export interface RunResult {
  reply?: StreamedBody;
  error?: unknown;
}

/** What a run has changed couldn't be read anew. The run itself went well. */
export class StaleAfterRunError extends Error {
  readonly reply: StreamedBody;

  constructor(reply: StreamedBody, cause: unknown) {
    super(errorToMessage(cause), { cause });
    this.reply = reply;
  }
}

interface RunDeps {
  loadingOverlayService: LoadingOverlayService;
  snackBar: MatSnackBar;
}

/** Keeps the window busy while a run reports, and says how it went once the overlay is gone. Never fails. */
export async function runWithProgress(
  { loadingOverlayService, snackBar }: RunDeps,
  workdir: string,
  title: string,
  run: () => Promise<StreamedBody | undefined>,
  onProgress$: News<RunProgress>,
  hooks: RunHooks = {},
): Promise<RunResult> {
  const result: RunResult = {};
  const errors: (string | undefined)[] = [];
  const following = onProgress$.pipe(newsOf(() => workdir)).subscribe((value) => {
    const { message, truncateMessage, progress } = value.getContents();
    if (message) loadingOverlayService.setMessage(message, truncateMessage);
    if (progress !== undefined) loadingOverlayService.setProgress(progress);
  });
  await keepBusy(loadingOverlayService, title, async () => {
    try {
      result.reply = await run();
      if (!result.reply) errors.push(hooks.unconfirmed);
    } catch (error) {
      if (error instanceof StaleAfterRunError) result.reply = error.reply;
      else result.error = error;
      errors.push(hooks.onError ? hooks.onError(error) : errorToFullMessage(error));
    }
    await hooks.afterwards?.(result).catch((error: unknown) => errors.push(errorToMessage(error)));
  });
  following.unsubscribe();
  const success = result.reply && hooks.onSuccess?.(result.reply);
  const messages = [
    ...errors.map((text) => [UserMessageKind.Error, text ?? ''] as const),
    [UserMessageKind.Info, success ?? ''] as const,
  ];
  showSnackbarsInTurn(
    snackBar,
    messages.filter(([, text]) => text),
  );
  return result;
}

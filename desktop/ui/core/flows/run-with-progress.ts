import type { MatSnackBar } from '@angular/material/snack-bar';
import { Subscription } from 'rxjs';
import { errorToMessage } from '../../backend/index.ts';
import { keepBusy } from '../overlay/keep-busy.ts';
import { UserMessageKind } from '../log/user-message-log.ts';
import type { LoadingOverlayService } from '../overlay/loading-overlay.service.ts';
import { showSnackbarsInTurn } from '../view/snackbars.ts';
import { type News, newsOf, type WorkdirValue } from '../workdir-value.ts';
import type { StreamedBody, StreamedCommand } from './streamed-command.ts';

/** What the overlay shows of a run. What is left out stays as it stands. */
export interface RunProgress {
  message?: string;
  /** The message gives up its beginning when it is too long. */
  truncateMessage?: boolean;
  /** From 0 to 1; null while nothing is known. */
  progress?: number | null;
}

/** The news that a run is followed by, as a `StreamedCommand` has them. */
export type RunNews = Pick<StreamedCommand<RunProgress>, 'onProgress$' | 'onSuccess$' | 'onError$'>;

export interface RunHooks {
  /** Words a failure in place of its usual text; without words nothing is shown. */
  onError?(error: unknown): string | undefined;
  /** Words what went well. */
  onSuccess?(event: WorkdirValue<StreamedBody>): string | undefined;
  /** Goes on under the same overlay once the run is over. Its failure is shown, but the run stays completed. */
  afterwards?(): Promise<void>;
  /** Shown when the run ended without a word on how it went. */
  unconfirmed?: string;
}

/** A run went well when it was completed and nothing erred. */
export interface RunResult {
  completed: boolean;
  errored: boolean;
}

interface RunDeps {
  loadingOverlayService: LoadingOverlayService;
  snackBar: MatSnackBar;
}

/**
 * Keeps the window busy while a run reports, and says how it went once the overlay is gone. Never fails. A run that
 * nothing confirmed counts as errored.
 */
export async function runWithProgress(
  { loadingOverlayService, snackBar }: RunDeps,
  workdir: string,
  title: string,
  run: () => Promise<unknown>,
  news: RunNews,
  hooks: RunHooks = {},
): Promise<RunResult> {
  const errors: string[] = [];
  const successes: string[] = [];
  const result = { completed: false, errored: false };
  let confirmed = false;

  const following = new Subscription();
  const follow = <T>(stream: News<T>, hear: (value: WorkdirValue<T>) => void): void =>
    following.add(stream.pipe(newsOf(() => workdir)).subscribe(hear));
  follow(news.onProgress$, (value) => {
    const { message, truncateMessage, progress } = value.getContents();
    if (message) loadingOverlayService.setMessage(message, truncateMessage);
    if (progress !== undefined) loadingOverlayService.setProgress(progress);
  });
  follow(news.onError$, (value) => {
    const error = value.getContents();
    if (!error) return;
    result.errored = true;
    errors.push((hooks.onError ? hooks.onError(error) : errorToMessage(error)) ?? '');
  });
  follow(news.onSuccess$, (value) => {
    confirmed = true;
    successes.push(hooks.onSuccess?.(value) ?? '');
  });

  try {
    await keepBusy(loadingOverlayService, title, async () => {
      await run();
      result.completed = true;
      await hooks.afterwards?.();
    });
  } catch (error) {
    errors.push(errorToMessage(error));
  } finally {
    following.unsubscribe();
  }
  if (result.completed && !result.errored && !confirmed) {
    result.errored = true;
    errors.push(hooks.unconfirmed ?? '');
  }
  const messages = [
    ...errors.map((text) => [UserMessageKind.Error, text] as const),
    ...successes.map((text) => [UserMessageKind.Info, text] as const),
  ];
  showSnackbarsInTurn(
    snackBar,
    messages.filter(([, text]) => text),
  );
  return result;
}

import { inject, Injectable } from '@angular/core';
import { ErrorCategory, ErrorCodeSubmit, failedWith, type OrvikError } from '../backend/index.ts';
import { ConnectionService, ServerCalls } from '../connection/index.ts';
import { type News, type RunProgress, StreamedCommand, type StreamedBody } from '../core/index.ts';
import { DEFAULT_CHANGELIST } from './changelist-vocabulary.ts';
import { ChangelistsService } from './changelists.service.ts';
import { ClaimRefresh } from './claim-refresh.ts';
import { ConflictsService } from './conflicts.service.ts';
import { refreshAfter } from './refresh-after.ts';
import { XQSyncService } from './sync.service.ts';

export interface SubmitOptions {
  /** Goes along with the default changelist only: any other has its own. */
  description?: string;
  /** Leaves a single local version. */
  squash?: boolean;
  /** How many files the server will get, as far as it is known. */
  fileCount?: number;
}

/** Whether a submit was refused because others have submitted the same files. */
export function isSubmitConflict(error: unknown): error is OrvikError {
  const { ErrorCodeSubmit_MergesPending, ErrorCodeSubmit_MustResolve } = ErrorCodeSubmit;
  return failedWith(error, ErrorCategory.Submit, ErrorCodeSubmit_MergesPending, ErrorCodeSubmit_MustResolve);
}

/** Sends pending changelists to their servers. */
@Injectable({ providedIn: 'root' })
export class XQSubmitService {
  private readonly serverCalls = inject(ServerCalls);
  private readonly connectionService = inject(ConnectionService);
  private readonly claimRefresh = inject(ClaimRefresh);
  private readonly xqChangeService = inject(ChangelistsService);
  private readonly conflictsService = inject(ConflictsService);
  private readonly syncService = inject(XQSyncService);

  private readonly submits = new StreamedCommand<RunProgress>((_header, { currentFile, progress }) => ({
    message: typeof currentFile === 'string' ? currentFile : undefined,
    truncateMessage: true,
    progress: typeof progress === 'number' ? progress : undefined,
  }));
  readonly onSubmitProgress$: News<RunProgress> = this.submits.onProgress$;
  readonly onSubmitSuccess$: News<StreamedBody> = this.submits.onSuccess$;
  readonly onSubmitError$: News<unknown> = this.submits.onError$;

  constructor() {
    // Heard here first, so that whoever offers to settle the conflicts finds them on their way.
    this.onSubmitError$.subscribe((value) => {
      if (!isSubmitConflict(value.getContents())) return;
      this.conflictsService.requestConflicts(value.getCwd()).catch((error: unknown) => console.warn(error));
    });
  }

  /**
   * Resolves with what the server answered, and with nothing when nobody is signed in. Afterwards the window knows anew
   * what a submit changes.
   */
  async submit(workdir: string, changelist: string, options: SubmitOptions = {}): Promise<StreamedBody | undefined> {
    if (!changelist || !(await this.serverCalls.canAsk(workdir))) return undefined;
    const { description = '', squash, fileCount = -1 } = options;
    const args = ['submit', 'cl'];
    if (changelist === DEFAULT_CHANGELIST) args.push('--description', description);
    else args.push(changelist);
    if (squash) args.push('--squash');
    if (fileCount >= 0) args.push('--file-count', String(fileCount));
    const submit = () => this.submits.run(workdir, args, `submit of cl ${changelist}`);
    return refreshAfter(this.serverCalls.run(workdir, submit), () => {
      this.xqChangeService.invalidateChangelistDetails(workdir, changelist);
      return this.refresh(workdir);
    });
  }

  private async refresh(workdir: string): Promise<void> {
    try {
      await Promise.all([
        this.claimRefresh.refresh(workdir),
        this.xqChangeService.requestSubmittedChangelists(workdir),
        this.connectionService.requestInfo(workdir),
        this.syncService.requestSyncPreview(workdir),
      ]);
    } catch (error) {
      await this.serverCalls.settle(workdir, error);
    }
  }
}

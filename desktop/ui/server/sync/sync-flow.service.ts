import { inject, Injectable } from '@angular/core';
import { MatDialog } from '@angular/material/dialog';
import type { LocalConflictSet } from '../../backend/index.ts';
import { type CommandBus, type CommandContributor, DecisionBroker, FlowSteps, someOf } from '../../core/index.ts';
import {
  ClaimRefresh,
  describePatterns,
  type SyncChangelistOptions,
  type SyncFilesOptions,
  timeSync,
  XQSyncService,
} from '../../server-data/index.ts';
import { TelemetryService } from '../../telemetry/index.ts';
import { OvkWorkspaceService } from '../../versions/index.ts';
import { openSyncModal } from './open-sync-modal.ts';
import { syncCommands } from './sync-commands.ts';
import { conflictOf, MOST_ATTEMPTS, settleConflict, summarizeConflict, syncConflictsGate } from './sync-conflict.ts';
import { SyncRunner } from './sync-runner.ts';

/** What became of a sync, as calling programs read it. */
export type SyncResult = 'synced' | 'restoredFromLocal' | 'cancelled' | 'conflictsUnresolved' | 'failed';

/** What the back end says of a sync that went well. */
interface SyncReply {
  change?: string;
  /** Of the current version afterwards. */
  hash?: string;
  /** The changelist stood for a version that was here already. */
  restoredFromLocal?: boolean;
  /** Files of which no folder can hold all, and which stayed as they were. */
  clashes?: string[];
  /** Files that others have changed, and that were gone here. */
  returned?: string[];
  /** Where tracked files have gone that aren't any more. */
  untracked?: string[];
}

interface SyncAttemptResult {
  synced: boolean;
  conflict: LocalConflictSet | null;
}

/** What is no longer as it was after a sync, besides the files. */
interface SyncChanges {
  /** The local versions. */
  reload?: boolean;
  /** Open files have been given up. */
  force?: boolean;
}

/** Brings workspaces, or some of their files, up to date with their server. */
@Injectable({ providedIn: 'root' })
export class XQSyncUIFlowService implements CommandContributor {
  private readonly steps = inject(FlowSteps);
  private readonly dialog = inject(MatDialog);
  private readonly decisionBroker = inject(DecisionBroker);
  private readonly syncRunner = inject(SyncRunner);
  private readonly xqSyncService = inject(XQSyncService);
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);
  private readonly claimRefresh = inject(ClaimRefresh);
  private readonly telemetryService = inject(TelemetryService);
  private readonly stop = this.steps.stopper<SyncResult>('syncResult');

  registerCommands(commandBus: CommandBus): void {
    for (const [descriptor, handler] of syncCommands(this)) commandBus.register(descriptor, handler);
  }

  /** Brings the whole workspace to a changelist. What stands in the way can be settled in between. */
  async syncUIFlow(
    workdir: string,
    changelist: string,
    { force = false, stack = false }: { force?: boolean; stack?: boolean } = {},
  ): Promise<boolean> {
    if (!changelist) return false;
    this.decisionBroker.reportDetail('changelist', changelist);
    let options: SyncChangelistOptions = { force, rebase: !stack };
    if (this.decisionBroker.isInteractive()) {
      const data = { cwd: workdir, change: changelist, syncToLabel: true, patterns: [] };
      const answer = await openSyncModal(this.dialog, data);
      if (!answer?.proceed) return this.stop('cancelled');
      options = { force: answer.force, rebase: answer.rebase };
    }
    for (let attempt = 1; attempt <= MOST_ATTEMPTS; attempt++) {
      const { synced, conflict } = await this.attemptChangelistSync(workdir, changelist, options);
      if (!conflict) return synced;
      if (!(await this.offerConflictResolution(workdir, changelist, conflict))) return false;
    }
    return this.stop(
      'conflictsUnresolved',
      `Changelist ${changelist} still reports conflicts after ${MOST_ATTEMPTS} attempts. Please sync again.`,
    );
  }

  /** Fetches files at their newest revision, or at a given one. */
  async syncFilesUIFlow(workdir: string, patterns: string[], wishes: SyncFilesOptions = {}): Promise<boolean> {
    if (!patterns.length) return true;
    const { dir, rev } = wishes;
    let force = wishes.force ?? false;
    if (this.decisionBroker.isInteractive()) {
      const data = { cwd: workdir, change: '', syncToLabel: false, patterns, dir, rev };
      const answer = await openSyncModal(this.dialog, data);
      if (!answer?.proceed) return false;
      force = answer.force;
    }
    const sync = () => this.xqSyncService.syncFiles(workdir, patterns, { force, dir, rev });
    return timeSync(`syncFilesUIFlow TOTAL (${describePatterns(patterns, rev)})`, () =>
      this.syncRunner.fetchFiles(workdir, 'Syncing Files', patterns, {
        sync: () => this.runSyncAndRefresh(workdir, sync, { force }),
        done: 'Successfully synced files.',
      }),
    );
  }

  private async attemptChangelistSync(
    workdir: string,
    changelist: string,
    options: SyncChangelistOptions,
  ): Promise<SyncAttemptResult> {
    const sync = () => this.xqSyncService.syncChangelist(workdir, changelist, options);
    const { reply, error } = await this.syncRunner.runSyncWithProgress(
      workdir,
      `Syncing Changelist ${changelist}`,
      () => this.runSyncAndRefresh(workdir, sync, { force: options.force, reload: true }),
      {
        onSuccess: (reply) => {
          this.telemetryService.workspaceSync(workdir, false);
          return describeSync(reply);
        },
      },
    );
    const conflict = conflictOf(error);
    if (conflict) return { synced: false, conflict };
    if (!reply) return { synced: this.stop('failed'), conflict: null };
    const { restoredFromLocal, hash = '' }: SyncReply = reply;
    const result: SyncResult = restoredFromLocal ? 'restoredFromLocal' : 'synced';
    this.decisionBroker.reportDetail('syncResult', result);
    this.decisionBroker.reportDetail('versionHash', hash);
    return { synced: true, conflict: null };
  }

  /** Resolves true when the sync can be tried again. */
  private async offerConflictResolution(
    workdir: string,
    changelist: string,
    conflict: LocalConflictSet,
  ): Promise<boolean> {
    const summary = summarizeConflict(conflict);
    this.decisionBroker.reportDetail('conflict', summary);
    if (!this.decisionBroker.isInteractive()) {
      await this.decisionBroker.decide(syncConflictsGate(changelist, summary));
      return this.stop('conflictsUnresolved');
    }
    const isSettled = await settleConflict(this.dialog, workdir, `Failed to sync Changelist ${changelist}`, conflict);
    return isSettled || this.stop('conflictsUnresolved');
  }

  /** While files come, no scan takes them for changes; afterwards one looks at all of them. */
  private async runSyncAndRefresh<T>(workdir: string, sync: () => Promise<T>, changes: SyncChanges): Promise<T> {
    try {
      return await this.ovkWorkspaceService.runWithStatusBlocked(workdir, () =>
        timeSync(`sync call (${workdir})`, sync),
      );
    } finally {
      void this.refreshAfterSync(workdir, changes);
    }
  }

  private async refreshAfterSync(workdir: string, { reload, force }: SyncChanges): Promise<void> {
    const refreshes = [
      ...(reload ? [this.ovkWorkspaceService.reload(workdir)] : []),
      ...(force ? [this.claimRefresh.refresh(workdir)] : []),
      this.ovkWorkspaceService.status(workdir),
    ];
    const log = (error: unknown): void => console.error(`Post-sync refresh failed for ${workdir}`, error);
    await Promise.all(refreshes.map((refresh) => refresh.catch(log)));
  }
}

function describeSync({ restoredFromLocal, hash, change, clashes, returned, untracked }: SyncReply): string {
  const [what, name] = restoredFromLocal ? ['restored local Version', hash] : ['synced Changelist', change];
  const done = `Successfully ${what}${name ? ` ${name}` : ''}.`;
  const texts = [done];
  if (clashes?.length)
    texts.push(
      `Not synced, because no folder can hold them together: ${someOf(clashes)}. Delete or rename one of them.`,
    );
  if (returned?.length)
    texts.push(`Back here with the changes of others: ${someOf(returned)}. What you had renamed lacks these changes.`);
  if (untracked?.length) texts.push(`Moved to where nothing is tracked: ${someOf(untracked)}.`);
  return texts.join(' ');
}

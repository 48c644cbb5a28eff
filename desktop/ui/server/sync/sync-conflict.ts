import type { MatDialog } from '@angular/material/dialog';
import {
  ConflictType,
  ErrorCategory,
  ErrorCodeSync,
  isErrorSchema,
  type LocalConflictSet,
  nameOf,
} from '../../backend/index.ts';
import { openLocalConflictsModal } from '../../compare/index.ts';
import type { DecisionGate } from '../../core/index.ts';

/** What calling programs are told about files that stand between a workspace and its sync. */
export interface SyncConflictSummary {
  conflictType: string;
  myVersion: string;
  theirVersion: string;
}

/** The set of conflicts that stopped a sync, if that is what stopped it. */
export function conflictOf(error: unknown): LocalConflictSet | undefined {
  if (!isErrorSchema(error) || error.category !== ErrorCategory.Sync) return undefined;
  if (error.code !== ErrorCodeSync.ErrorCodeSync_MustResolveLocal) return undefined;
  return (error.payload as { data?: LocalConflictSet } | undefined)?.data ?? {};
}

export function summarizeConflict({ type, myVersion, theirVersion }: LocalConflictSet): SyncConflictSummary {
  const name = nameOf(ConflictType, type)?.replace('ConflictType_', '').toLowerCase();
  const conflictType = type === undefined ? 'unknown' : (name ?? String(type));
  return { conflictType, myVersion: myVersion ?? '', theirVersion: theirVersion ?? '' };
}

/** How often a sync is tried again after its conflicts were settled. */
export const MOST_ATTEMPTS = 3;

/** Lets a person choose a side for each file. Says whether the sync can be tried again. */
export async function settleConflict(
  dialog: MatDialog,
  cwd: string,
  title: string,
  selectedConflict: LocalConflictSet,
): Promise<boolean> {
  const description =
    'You have local changes that conflict with file changes submitted by others. Please choose whether to retain your changes (Keep mine) or use the state of the server (Keep theirs).';
  const answer = await openLocalConflictsModal(dialog, { cwd, title, description, selectedConflict });
  return answer?.resolvedAllConflicts === true;
}

export const syncConflictsGate = (changelist: string, summary: SyncConflictSummary): DecisionGate => ({
  id: 'workspace.sync.resolve-conflicts',
  title: 'Local changes conflict with the server',
  prompt: `Changelist ${changelist} could not be synced: you have local changes that conflict with changes submitted by others. Resolving lets you choose, per file, whether to keep your changes or take the ones from the server.`,
  facts: { changelist, ...summary },
  options: [
    {
      id: 'resolveConflicts',
      label: 'Resolve conflicts',
      description: 'Choose which side to keep for each conflicting file, then sync again.',
      icon: 'tablerSquareCheck',
      enabled: true,
    },
    {
      id: 'leaveConflicts',
      label: 'Leave them',
      description: 'Cancel the sync and keep your workspace as it is.',
      icon: 'tablerCircleX',
      enabled: true,
    },
  ],
});

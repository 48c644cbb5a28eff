import {
  ConflictType,
  ErrorCategory,
  ErrorCodeSync,
  isErrorSchema,
  type LocalConflictSet,
  nameOf,
} from '../../backend/index.ts';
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

import type { DecisionGate } from '../../core/index.ts';

/** A submit that others were faster with. */
export interface SubmitConflict {
  /** The changelist that holds the files by now, when the server has moved them; else empty. */
  renumberedChangelist: string;
}

/** The changelist that the server has moved the files to, out of the failure's payload. */
export function conflictOf(payload: unknown): SubmitConflict {
  const { change } = (payload ?? {}) as { change?: unknown };
  return { renumberedChangelist: typeof change === 'string' || typeof change === 'number' ? String(change) : '' };
}

const isMoved = (changelist: string, { renumberedChangelist: moved }: SubmitConflict): boolean =>
  moved !== '' && moved !== changelist;

/** With a blank before it, or nothing. */
export function renumberingNote(changelist: string, conflict: SubmitConflict): string {
  if (!isMoved(changelist, conflict)) return '';
  return ` The server has moved these files into changelist ${conflict.renumberedChangelist}, which is what will be submitted once the conflicts are resolved.`;
}

export const resolveConflictsGate = (changelist: string, conflict: SubmitConflict): DecisionGate => ({
  id: 'submit.resolve-conflicts',
  title: 'Files conflict with the server',
  prompt: `Changelist ${changelist} could not be submitted: some of its files conflict with changes submitted by others. Resolving lets you choose, per file, whether to keep your changes or take the ones from the server.${renumberingNote(changelist, conflict)}`,
  facts: { changelist, ...conflict, renumbered: isMoved(changelist, conflict) },
  options: [
    {
      id: 'resolveConflicts',
      label: 'Resolve conflicts',
      description: 'Choose which side to keep for each conflicting file, then submit again.',
      icon: 'tablerSquareCheck',
      enabled: true,
    },
    {
      id: 'leaveConflicts',
      label: 'Leave them',
      description: 'Cancel the submit. Your files stay open and nothing is sent.',
      icon: 'tablerCircleX',
      enabled: true,
    },
  ],
});

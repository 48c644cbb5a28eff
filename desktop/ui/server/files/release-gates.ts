import { type DecisionGate, destructive, type SelectionPhrases } from '../../core/index.ts';

export const RELEASE_AND_DISCARD = 'releaseAndDiscard';

export const releaseModeGate = (pathCount: number, phrases: SelectionPhrases): DecisionGate => ({
  id: 'files.release.mode',
  title: `Free ${phrases.noun}`,
  prompt: `Give up your claim on ${phrases.determined}. Choose whether to keep the changes you have made locally or revert them to the server revision.`,
  facts: { pathCount, plural: phrases.plural },
  options: [
    {
      id: 'release',
      label: `Free ${phrases.noun}`,
      description: `Communicate to others that you are no longer working on ${phrases.determined}. It will be read-only until claimed once more. Your local changes are kept.`,
      icon: 'tablerFlagOff',
      enabled: true,
    },
    destructive({
      id: RELEASE_AND_DISCARD,
      label: `Free ${phrases.noun} and discard changes`,
      description: `Remove your claim and revert ${phrases.determined} back to your current server revision. Any local changes are lost.`,
      icon: 'tablerTrash',
    }),
  ],
});

export const exclusiveWarningGate = (exclusivePath: string): DecisionGate => ({
  id: 'files.release.exclusive-warning',
  title: 'Keeping changes of exclusive lock',
  prompt: `The file ${exclusivePath} is marked as an exclusive lock. Relinquishing your lock will allow others to edit it. Any unsubmitted changes may conflict with edits submitted by others.`,
  facts: { exclusivePath },
  options: [
    {
      id: 'releaseAnyway',
      label: 'Free anyway',
      description: 'Give up the exclusive lock and keep your local changes.',
      icon: 'tablerAlertTriangle',
      enabled: true,
    },
  ],
});

export const unlockGate = (pathCount: number, phrases: SelectionPhrases): DecisionGate => ({
  id: 'files.unlock.confirm',
  title: `Unlock ${phrases.noun}`,
  prompt: `Allow others to submit changes to ${phrases.determined}. If you are still working on ${phrases.determined}, this might lead to file conflicts.`,
  facts: { pathCount, plural: phrases.plural },
  options: [
    {
      id: 'unlock',
      label: `Unlock ${phrases.noun}`,
      description: `Allow others to submit changes to ${phrases.determined}. Your files stay open and your changes are kept.`,
      icon: 'tablerLockOpen',
      enabled: true,
    },
  ],
});

import type { DecisionGate } from '../../core/index.ts';

/** How thoroughly to look for changes. */
export const ReconcileMode = { Version: 'version', Included: 'included', Files: 'files' } as const;
export type ReconcileMode = (typeof ReconcileMode)[keyof typeof ReconcileMode];

export const reconcileModeGate = (): DecisionGate => ({
  id: 'reconcile.detect.mode',
  title: 'Detect local changes',
  prompt:
    'Changes made while offline are not yet in a changelist. Choose how thoroughly to look for them — the faster options rely on what Orvik already tracks.',
  facts: {},
  options: [
    {
      id: ReconcileMode.Version,
      label: 'Tracked Changes',
      description: 'Compare your local versions. Fastest.',
      icon: 'tablerBoltFilled',
      enabled: true,
    },
    {
      id: ReconcileMode.Included,
      label: 'Tracked Files',
      description: 'Compare all locally tracked files. Fast.',
      icon: 'tablerBolt',
      enabled: true,
    },
    {
      id: ReconcileMode.Files,
      label: 'All Files',
      description: 'Scan every file in the workspace. Thorough, and the slowest.',
      icon: 'tablerSearch',
      enabled: true,
    },
  ],
});

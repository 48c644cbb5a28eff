import { command, CommandId, type RegisteredCommand } from '../../core/index.ts';
import type { ReconcileUIFlowService } from './reconcile-flow.service.ts';

const category = 'Reconcile';

/** The commands that find offline changes. */
export const reconcileCommands = (flows: ReconcileUIFlowService): RegisteredCommand[] => [
  command({
    id: CommandId.ReconcileDetect,
    title: 'Detect Local Changes…',
    category,
    description:
      'Finds changes made while offline and opens them into a changelist. Asks how thoroughly to look: by local version (fastest), by tracked file, or by scanning the whole workspace.',
    run: (payload) => flows.reconcileGenericUIFlow(payload.workdir, payload.changelist),
  }),
  command({
    id: CommandId.ReconcileFiles,
    title: 'Reconcile Files',
    category,
    description:
      'Scans the given patterns for offline changes and opens what it finds. The thorough option — it reads the filesystem rather than trusting what Orvik tracks.',
    run: (payload) => flows.reconcileFilesUIFlow(payload.workdir, payload.patterns, payload.changelist),
  }),
  command({
    id: CommandId.ReconcileIncluded,
    title: 'Reconcile Tracked Files',
    category,
    description: 'Compares every locally tracked file for offline changes.',
    run: (payload) => flows.reconcileIncludedUIFlow(payload.workdir, payload.changelist),
  }),
  command({
    id: CommandId.ReconcileVersion,
    title: 'Reconcile Tracked Changes',
    category,
    description:
      "Compares local versions against a target to find offline changes. The fastest option, because it reads Orvik's own version data rather than the filesystem.",
    run: (payload) => flows.reconcileVersionUIFlow(payload.workdir, payload.target, payload.changelist),
  }),
];

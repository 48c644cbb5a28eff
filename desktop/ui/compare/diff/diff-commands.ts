import { command, CommandId, type RegisteredCommand } from '../../core/index.ts';
import type { DiffUIFlowService } from './diff-flow.service.ts';

const category = 'Diff';

/** Comparisons by name. */
export const diffCommands = (flows: DiffUIFlowService): RegisteredCommand[] => [
  command({
    id: CommandId.DiffPendingChangelist,
    title: 'Diff Changelist',
    category,
    description: 'Compares every file in a pending changelist against the revision you have synced.',
    run: (payload) => flows.diffPendingAgainstHaveUIFlow(payload.workdir, payload.changelist),
  }),
  command({
    id: CommandId.DiffPendingPaths,
    title: 'Diff Files',
    category,
    description: 'Compares specific open files against the revision you have synced.',
    run: (payload) => flows.diffPendingDepotPathsAgainstHaveUIFlow(payload.workdir, payload.paths),
  }),
  command({
    id: CommandId.DiffShelved,
    title: 'Diff Shelf',
    category,
    description: 'Compares shelved files against the revision you have synced.',
    run: (payload) => flows.diffShelvedAgainstHaveUIFlow(payload.workdir, payload.changelist, payload.paths),
  }),
  command({
    id: CommandId.DiffNextVersion,
    title: 'Diff Next Version',
    category,
    description:
      'Compares the uncommitted changes against the head local version — what creating a version now would capture.',
    run: (payload) => flows.diffNextVersionAgainstHeadUIFlow(payload.workdir, payload.paths),
  }),
  command({
    id: CommandId.DiffVersions,
    title: 'Diff Versions',
    category,
    description: 'Compares two local versions.',
    run: (payload) => flows.diffVersionsUIFlow(payload.workdir, payload.fromHash, payload.toHash),
  }),
  command({
    id: CommandId.DiffExperimentAgainstRoot,
    title: 'Diff Experiment Against Main',
    category,
    description: "Compares an experiment's current HEAD against Main's current HEAD.",
    run: (payload) => flows.diffExperimentAgainstRootUIFlow(payload.workdir, payload.name, payload.paths),
  }),
];

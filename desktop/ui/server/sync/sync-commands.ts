import {
  command,
  CommandId,
  InvocationSource,
  type PayloadValidator,
  type RegisteredCommand,
} from '../../core/index.ts';
import type { XQSyncUIFlowService } from './sync-flow.service.ts';

/** Only somebody who sees what is lost, or who may do everything, can have work overwritten. */
function refuseForce(force: boolean | undefined, source: InvocationSource, fields: PayloadValidator, effect: string) {
  if (!force || source === InvocationSource.Cdp) return;
  fields.addProblem(
    `'force' ${effect} local modifications and cannot be supplied by a ${source} caller. Dispatch with interaction 'promptUser' and let the user confirm in the sync dialog.`,
  );
}

export const syncCommands = (flows: XQSyncUIFlowService): RegisteredCommand[] => [
  command({
    id: CommandId.FilesSync,
    title: 'Sync Files',
    category: 'Files',
    description:
      'Brings the given files up to date with the server. Normally shows a preview of what will change and asks the user to confirm.',
    check: ({ force }, fields, source) => refuseForce(force, source, fields, 'overwrites'),
    run: ({ workdir, patterns, force, dir, rev }) => flows.syncFilesUIFlow(workdir, patterns, { force, dir, rev }),
  }),
  command({
    id: CommandId.WorkspaceSync,
    title: 'Sync Workspace to Changelist',
    category: 'Workspace',
    description:
      'Brings the entire workspace to a changelist or label. Normally shows a preview of what will change and asks the user to confirm. If local changes conflict with submitted ones, the server refuses and the conflict is reported.',
    check: ({ force }, fields, source) => refuseForce(force, source, fields, 'discards'),
    run: ({ workdir, changelist, force, stack }) => flows.syncUIFlow(workdir, changelist, { force, stack }),
  }),
];

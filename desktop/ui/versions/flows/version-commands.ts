import { AppState, command, CommandId, InteractionMode, type RegisteredCommand } from '../../core/index.ts';
import { RestoreMode } from '../../backend/index.ts';
import type { CreateVersionFlow } from './create-version-flow.ts';
import type { DiscardFlows } from './discard-flows.ts';
import type { RestoreVersionFlow } from './restore-version-flow.ts';
import type { SquashDeleteFlows } from './squash-delete-flows.ts';
import { RESTORE_MODE_GATE } from './version-gates.ts';

/** The commands that make a version and bring one back. */
export const versionCommands = (creation: CreateVersionFlow, restoration: RestoreVersionFlow): RegisteredCommand[] => [
  command({
    id: CommandId.VersionCreate,
    title: 'Create Version',
    category: 'Version',
    description: 'Stages all pending changes and creates a new version with a commit message.',
    when: AppState.isFree,
    run: (payload) => creation.stageAllAndCreateVersionUIFlow(payload.workdir, payload.message),
  }),
  command({
    id: CommandId.VersionRestore,
    title: 'Restore Version',
    category: 'Version',
    description:
      'Restores the workspace to a previous version. Normally asks the user how to handle uncommitted changes before proceeding.',
    when: AppState.isFree,
    check(payload, fields, source) {
      const { CallerDecided, PromptUser } = InteractionMode;
      const mode = payload.answers?.[RESTORE_MODE_GATE];
      if ((mode === RestoreMode.KeepNew || mode === RestoreMode.Hard) && source !== 'cdp')
        fields.addProblem(
          `restore mode '${mode}' discards uncommitted work and cannot be supplied by a ${source} caller. Dispatch with interaction '${PromptUser}' and let the user confirm in the dialog.`,
        );
      if (payload.interaction === CallerDecided && !mode)
        fields.addProblem(
          `interaction '${CallerDecided}' requires an answer for '${RESTORE_MODE_GATE}' — that is the choice the dialog would otherwise collect.`,
        );
    },
    run: (payload) => restoration.restoreVersionUIFlow(payload.workdir, payload.hash),
  }),
];

/** The commands that take changes or versions away. */
export const removalCommands = (discarding: DiscardFlows, removal: SquashDeleteFlows): RegisteredCommand[] => [
  command({
    id: CommandId.WorkspaceDiscardAllChanges,
    title: 'Discard Changes…',
    category: 'Workspace',
    description:
      'Reverts every local change in the workspace. New files are deleted, modified files reverted, deleted files restored. This cannot be undone, and the work exists nowhere else unless it was submitted.',
    run: (payload) => discarding.discardAllChangesUIFlow(payload.workdir),
  }),
  command({
    id: CommandId.WorkspaceDiscardFileChanges,
    title: 'Discard File Changes…',
    category: 'Workspace',
    description:
      'Reverts one or more files to their state in the current version. A newly added file has no earlier version, so it raises a different gate offering to untrack it or move it to the trash. A mixed selection raises both gates in sequence.',
    run: (payload) => discarding.discardFileChangesForPathsUIFlow(payload.workdir, payload.paths),
  }),
  command({
    id: CommandId.WorkspaceSquashVersion,
    title: 'Squash Version…',
    category: 'Workspace',
    description:
      'Collapses the timeline onto one version and deletes the others. Cannot be undone; anything not submitted is lost.',
    run: (payload) => removal.squashVersionUIFlow(payload.workdir, payload.target),
  }),
  command({
    id: CommandId.WorkspaceDeleteVersion,
    title: 'Delete Version…',
    category: 'Workspace',
    description:
      'Deletes a local version from the timeline. Its contents cannot be recovered unless they were submitted. This gained a confirmation it previously did not have.',
    run: (payload) => removal.deleteVersionUIFlow(payload.workdir, payload.hash),
  }),
];

import {
  command,
  CommandId,
  InteractionMode,
  type PayloadValidator,
  type RegisteredCommand,
} from '../../core/index.ts';
import type { CloseExperimentFlow } from './close-experiment-flow.ts';
import type { CreateExperimentFlow } from './create-experiment-flow.ts';
import type { EditExperimentFlow } from './edit-experiment-flow.ts';
import type { EndExperimentFlows } from './end-experiment-flows.ts';
import type { ExperimentChangelistFlows } from './experiment-changelist-flows.ts';
import type { ExperimentReadFlows } from './experiment-read-flows.ts';
import type { OpenExperimentFlow } from './open-experiment-flow.ts';

const category = 'Experiment';

/** A caller who decides everything must say what the dialog would have asked for. */
function requireDecided(
  field: string,
  value: string | undefined,
  interaction: InteractionMode,
  fields: PayloadValidator,
): void {
  if (interaction === InteractionMode.CallerDecided && !value?.trim())
    fields.addProblem(`'${field}' is required under 'callerDecided' — there is no dialog to collect it.`);
}

interface BeginningFlows {
  opening: OpenExperimentFlow;
  creation: CreateExperimentFlow;
  editing: EditExperimentFlow;
}

/** The commands that begin an experiment, go to one, and change what is said of it. */
export const beginningCommands = ({ opening, creation, editing }: BeginningFlows): RegisteredCommand[] => [
  command({
    id: CommandId.ExperimentOpen,
    title: 'Open',
    category,
    description:
      'Switches to the named experiment, or Main when omitted. Stages and saves pending changes first if the user wants to.',
    run: (payload) => opening.openExperimentUIFlow(payload.workdir, payload.name),
  }),
  command({
    id: CommandId.ExperimentCreate,
    title: 'New Experiment',
    category,
    description:
      'Creates a new experiment as a child of whatever is currently active — the CLI has no explicit parent argument, so not switching first is what makes this "child of active." Interactively opens a dialog to collect name/description/color; a caller that has already decided supplies them in the payload.',
    check: (payload, fields) => requireDecided('name', payload.name, payload.interaction, fields),
    run: (payload) => creation.createExperimentUIFlow(payload.workdir, payload),
  }),
  command({
    id: CommandId.ExperimentCreateChild,
    title: 'New Child Experiment',
    category,
    description:
      'Switches to `parentName` (or Main when omitted) first, then creates a new experiment — the full-list / context-menu variant of create, as opposed to `experiment.create` which never switches. Interactively opens a dialog to collect name/description/color; a caller that has already decided supplies them in the payload.',
    check: (payload, fields) => requireDecided('name', payload.name, payload.interaction, fields),
    run: (payload) => creation.createChildExperimentUIFlow(payload.workdir, payload.parentName, payload),
  }),
  command({
    id: CommandId.ExperimentEdit,
    title: 'Edit details',
    category,
    description:
      "Updates an experiment's label, description, and/or `ue.color` property. Interactively opens a dialog pre-populated with the current values; a caller that has already decided supplies the new values in the payload.",
    check: (payload, fields) => requireDecided('newLabel', payload.newLabel, payload.interaction, fields),
    run: (payload) => editing.editExperimentUIFlow(payload.workdir, payload.name, payload),
  }),
];

interface EndingFlows {
  ending: EndExperimentFlows;
  closing: CloseExperimentFlow;
}

/** The commands that end an experiment, or bring its work to Main. */
export const endingCommands = ({ ending, closing }: EndingFlows): RegisteredCommand[] => [
  command({
    id: CommandId.ExperimentDelete,
    title: 'Delete',
    category,
    description:
      'Permanently deletes an experiment and all of its versions. Refuses Main, the active experiment, and any experiment with children (enforced by the CLI). Agent-invokable and gated by decision.',
    run: (payload) => ending.deleteExperimentUIFlow(payload.workdir, payload.name),
  }),
  command({
    id: CommandId.ExperimentApply,
    title: 'Apply changes to main',
    category,
    description:
      "Copies the experiment's file changes into Main, switching to Main first (with confirmation) if some other experiment is currently active.",
    run: (payload) => ending.applyExperimentUIFlow(payload.workdir, payload.name),
  }),
  command({
    id: CommandId.ExperimentFinish,
    title: 'Switch',
    category,
    description:
      'Finishes the named (active) experiment: resolves unsaved changes first, then asks whether to also apply its changes to Main, then switches back to Main.',
    run: (payload) => ending.finishExperimentUIFlow(payload.workdir, payload.name),
  }),
  command({
    id: CommandId.ExperimentClose,
    title: 'Apply to Main',
    category,
    description:
      "Applies the experiment onto Main relative to their common merge base, resolving conflicts interactively when there are any. Never deletes the experiment or touches its ParentId/Base. If Main or the experiment (whichever is currently checked out) has unsaved changes, asks whether to save or discard them first — never a silent auto-save. Distinct from `experiment.finish` (the `Done` button's switch-away flow) — see feature-experiment-apply-to-main.md.",
    run: (payload) => closing.closeExperimentUIFlow(payload.workdir, payload.name),
  }),
];

/** The commands that only look. */
export const readingCommands = (reading: ExperimentReadFlows): RegisteredCommand[] => [
  command({
    id: CommandId.ExperimentsRefresh,
    title: 'Refresh Experiments',
    category,
    description: 'Refetches the experiment list into the app cache. Read-only with respect to the depot.',
    run: (payload) => reading.refreshExperimentsUIFlow(payload.workdir),
  }),
  command({
    id: CommandId.ExperimentDiff,
    title: 'Show changed files',
    category,
    description:
      "Fetches the named experiment's changed files vs Main, for inline chevron-expand display (tab and compact panel). Read-only with respect to the depot.",
    run: (payload) => reading.diffExperimentUIFlow(payload.workdir, payload.name),
  }),
];

/** The commands that hand the work of an experiment on to the server. */
export const changelistCommands = (flows: ExperimentChangelistFlows): RegisteredCommand[] => [
  command({
    id: CommandId.ExperimentDropToNewChangelist,
    title: 'Create Changelist from Experiment',
    category,
    description:
      "Dragging the active Experiment card onto the changelists area. Auto-saves the active experiment's unsaved changes if any (no prompt), then creates a new pending changelist using the experiment's description and opens its diff-vs-Main files (add/edit/delete as appropriate) into it.",
    run: (payload) => flows.experimentDropToNewChangelistUIFlow(payload.workdir, payload.name),
  }),
  command({
    id: CommandId.ExperimentSendToChangelist,
    title: 'Send to Changelist…',
    category,
    description:
      'Kebab-menu equivalent of dragging the active Experiment card onto the changelists area: same auto-save/diff/create/open CLI call, but confirmed via a gate first since there is no drag gesture here to act as the confirmation.',
    run: (payload) => flows.sendExperimentToChangelistUIFlow(payload.workdir, payload.name),
  }),
];

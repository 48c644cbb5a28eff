import { command, CommandId, type RegisteredCommand } from '../../core/index.ts';
import type { IntegrationFlows } from './integration-flows.ts';
import type { InterchangesFlow } from './interchanges-flow.ts';
import type { StreamRefreshFlows } from './stream-refresh-flows.ts';
import type { SwitchFlow } from './switch-flow.ts';

const category = 'Stream';

/** The commands that look at streams. */
export const streamViewCommands = (
  refresh: StreamRefreshFlows,
  interchanges: InterchangesFlow,
): RegisteredCommand[] => [
  command({
    id: CommandId.StreamRefresh,
    title: 'Refresh Streams',
    category,
    description:
      "Re-lists the current stream's depot and re-runs the istat scan behind the Stream context menu and the Streams tab.",
    run: (payload) => refresh.refreshUIFlow(payload.workdir, payload.currentStream),
  }),
  command({
    id: CommandId.StreamStatusRefresh,
    title: 'Refresh Current Stream Status',
    category,
    description:
      'Re-runs istat for the current stream only, behind the toolbar glyphs. Does not list the depot or touch any other stream.',
    run: (payload) => refresh.refreshCurrentStatusUIFlow(payload.workdir, payload.currentStream),
  }),
  command({
    id: CommandId.StreamLoadChildren,
    title: 'Load Child Streams',
    category,
    description:
      "Fetches one stream's direct children and merges them into the cached hierarchy. For a depot whose listing hit its limit, where a node showing no children may simply have had them cut off.",
    run: (payload) => refresh.loadChildStreamsUIFlow(payload.workdir, payload.stream),
  }),
  command({
    id: CommandId.StreamInterchanges,
    title: 'Show Stream Changes',
    category,
    description:
      "Lists the submitted changelists one direction of a stream's edge to its parent is behind by (`xq interchanges`) and shows them in a dialog. Read-only — it runs no integration.",
    run: (payload) => interchanges.showInterchangesUIFlow(payload.workdir, payload.stream, payload.fromParent),
  }),
];

export const switchCommands = (switching: SwitchFlow): RegisteredCommand[] => [
  command({
    id: CommandId.StreamSwitch,
    title: 'Switch Stream',
    category,
    description:
      "Repoints the workspace to `stream`. Requires a clean workspace — shelve or revert open files first. Does NOT sync: the workspace still holds the previous stream's files afterwards, and the user is offered a sync.",
    run: (payload) => switching.switchUIFlow(payload.workdir, payload.stream),
  }),
  command({
    id: CommandId.StreamSwitchPicker,
    title: 'Switch Stream…',
    category,
    description:
      'Opens the Switch Stream picker (list + open-files precondition) and switches to whatever the user chooses. Needs a human — for a scripted caller use stream.switch with an explicit stream name.',
    run: (payload) => switching.openSwitchStreamUIFlow(payload.workdir, payload.currentStream),
  }),
];

export const integrationCommands = (
  integration: IntegrationFlows,
  refresh: StreamRefreshFlows,
): RegisteredCommand[] => [
  command({
    id: CommandId.StreamMergeDown,
    title: 'Merge Down',
    category,
    description:
      "Merges a neighbour stream's submitted changes into the current stream (`orvik merge stream [<source>]`). `source` is the current stream's parent or one of its direct children — a child is the merge side when that child is FIRMER than the current stream, as a release stream is beneath a mainline. Files open into the default changelist; the CLI auto-resolves what it can, and genuine conflicts open the resolve dialog.",
    run: (payload) => integration.mergeDownUIFlow(payload.workdir, payload.currentStream, payload.source),
  }),
  command({
    id: CommandId.StreamMergeDownPicker,
    title: 'Merge Down From…',
    category,
    description:
      'Enumerates the neighbours eligible to merge down from and, with more than one, opens a picker; with exactly one it acts directly. Needs a human — for a scripted caller that already knows the neighbour, use stream.merge-down.',
    run: (payload) => integration.mergeDownPickerUIFlow(payload.workdir, payload.currentStream),
  }),
  command({
    id: CommandId.StreamCopyUp,
    title: 'Copy Up',
    category,
    description:
      "Copies a neighbour stream's submitted changes up into the current stream (`orvik copy stream [<source>]`). `source` is a direct child in the ordinary case, or the PARENT when the current stream is firmer than it (main → release is the copy). Files open into the default changelist; a copy never conflicts, so there is no resolve step.",
    run: (payload) => integration.copyUpUIFlow(payload.workdir, payload.currentStream, payload.source),
  }),
  command({
    id: CommandId.StreamCopyUpPicker,
    title: 'Copy Up From…',
    category,
    description:
      'Enumerates the neighbours eligible to copy up from and, with more than one, opens a picker; with exactly one it acts directly. Needs a human — for a scripted caller that already knows the neighbour, use stream.copy-up.',
    run: (payload) => integration.copyUpPickerUIFlow(payload.workdir, payload.currentStream),
  }),
  command({
    id: CommandId.StreamRevertSpec,
    title: 'Revert Stream Spec',
    category,
    description:
      "Reverts an open stream spec (`xq revert -So`). Typically left open by a merge on a sparse stream, which moves the stream's pinned view forward instead of branching files; any files that operation opened are unaffected and need their own revert if unwanted.",
    run: (payload) => refresh.revertStreamSpecUIFlow(payload.workdir, payload.changelist, payload.stream),
  }),
];

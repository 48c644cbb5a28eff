import { command, CommandId, type RegisteredCommand } from '../../core/index.ts';
import type { IgnoreFlows } from './ignore-flows.ts';
import type { StatusFlows } from './status-flows.ts';
import type { TrackingFlows } from './tracking-flows.ts';

const category = 'Workspace';

/** The commands that decide what is tracked and what is ignored, and those that look again. */
export const trackingCommands = (
  tracking: TrackingFlows,
  ignoring: IgnoreFlows,
  scans: StatusFlows,
): RegisteredCommand[] => [
  command({
    id: CommandId.WorkspaceIgnorePaths,
    title: 'Ignore Paths',
    category,
    description:
      'Appends .xqignore patterns for the given paths. A directory becomes a trailing-slash pattern; whether a path is one is read from disk, not taken from the caller.',
    run: (payload) => ignoring.ignorePathsUIFlow(payload.workdir, payload.paths),
  }),
  command({
    id: CommandId.WorkspaceIgnoreExtensions,
    title: 'Ignore File Extensions',
    category,
    description: 'Appends a `*.ext` .xqignore pattern for each given extension.',
    run: (payload) => ignoring.ignoreExtensionsUIFlow(payload.workdir, payload.extensions),
  }),
  command({
    id: CommandId.WorkspaceIncludeFiles,
    title: 'Track Items…',
    category,
    description:
      'Starts tracking local changes for the given paths, so they can go into a local version. Asks the user to confirm.',
    run: (payload) => tracking.includeFilesUIFlow(payload.workdir, payload.paths),
  }),
  command({
    id: CommandId.WorkspaceExcludeFiles,
    title: 'Stop Tracking Items…',
    category,
    description:
      'Stops tracking local changes for the given paths. Nothing is deleted, and tracking can be restored. Asks the user to confirm.',
    run: (payload) => tracking.excludeFilesUIFlow(payload.workdir, payload.paths),
  }),
  command({
    id: CommandId.WorkspaceRefreshStatus,
    title: 'Refresh Status',
    category,
    description:
      'Rescans the working tree for local changes. Read-only with respect to the depot, and the refresh the file watcher runs on every edit.',
    run: (payload) => scans.statusUIFlow(payload.workdir, payload.discardIfInFlight),
  }),
  command({
    id: CommandId.WorkspaceRefreshIgnoredInDir,
    title: 'Refresh Ignored Items in Directory',
    category,
    description:
      'Finds the ignored items directly inside one directory. The workspace status reports an ignored directory but not what is in it, so the file view asks for the directory it shows.',
    run: (payload) => scans.refreshIgnoredInDirUIFlow(payload.workdir, payload.relpath),
  }),
  command({
    id: CommandId.WorkspaceIncludeTreeView,
    title: 'Review Tracked Files…',
    category,
    description:
      'Opens the tracked-files picker and applies the selection. Needs a human — for a scripted caller use workspace.include-files with explicit paths.',
    run: (payload) => tracking.includeFilesTreeViewUIFlow(payload.workdir, payload.include, payload.exclude),
  }),
];

import { command, CommandId, type RegisteredCommand } from '../../core/index.ts';
import type { RefreshFlows } from './refresh-flows.ts';

const category = 'Files';

export const refreshCommands = (refreshes: RefreshFlows): RegisteredCommand[] => [
  command({
    id: CommandId.FilesRefreshServerData,
    title: 'Refresh Server Data',
    category,
    description:
      'Fetches current server state (revisions, file type, locks) for specific files and reports it. Use it to verify that an operation landed, or when you suspect the app is showing stale information. Not a pre-flight step for other commands.',
    run: (payload) => refreshes.refreshServerDataUIFlow(payload.workdir, payload.paths),
  }),
  command({
    id: CommandId.FilesRefreshAll,
    title: 'Refresh File Data',
    category,
    description:
      "Refetches server file data for the given patterns into the app's cache. This is what the file browser renders from; use files.refresh-server-data instead when you want specific named paths reported back to you.",
    run: ({ workdir, patterns, ...wishes }) => refreshes.requestAllFilesUIFlow(workdir, patterns, wishes),
  }),
  command({
    id: CommandId.FilesRefreshOpen,
    title: 'Refresh Open Files',
    category,
    description: "Refetches which files are open for edit or add into the app's cache.",
    run: (payload) => refreshes.requestOpenFilesUIFlow(payload.workdir, payload.pattern, payload.outdatedOnly),
  }),
  command({
    id: CommandId.FilesRefreshSubdirs,
    title: 'Refresh Subdirectories',
    category,
    description:
      'Refetches the depot subdirectories under a path. Reports `mapTwisted` when the client view mapping makes the listing meaningless for that path — a property of the workspace, not an error the user can act on.',
    run: (payload) => refreshes.requestSubdirsUIFlow(payload.workdir, payload.directory),
  }),
];

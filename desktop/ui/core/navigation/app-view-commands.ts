import { command, type RegisteredCommand } from '../commands/command.ts';
import { CommandId } from '../commands/command-id.ts';
import type { AppViewUIFlowService } from './app-view-ui-flow.service.ts';
import { parseWorkspaceView, WORKSPACE_VIEW_KEY_LIST, WorkspaceView } from './project-view-state.service.ts';

const category = 'View';

/** The commands with which a program changes what the window shows, as a person does with the mouse. */
export function appViewCommands(flows: AppViewUIFlowService, isAgentsEnabled: () => boolean): RegisteredCommand[] {
  return [
    command({
      id: CommandId.WorkspaceSetView,
      title: 'Switch Workspace View',
      category,
      description:
        'Switches which workspace view is showing — local versions, shelves, submitted changes or agents. Records a history entry, so navigation.back undoes it.',
      check({ view }, fields) {
        if (!view) return;
        const known = parseWorkspaceView(view);
        if (known === undefined) {
          fields.addProblem(`'view' must be one of: ${WORKSPACE_VIEW_KEY_LIST.join(', ')}, got '${view}'`);
        } else if (known === WorkspaceView.Agents && !isAgentsEnabled()) {
          fields.addProblem(
            "the 'agents' view is disabled by feature flag, and the workspace view would switch straight back out of it.",
          );
        }
      },
      run: (payload) => flows.setWorkspaceViewUIFlow(payload.workdir, payload.view, payload.focusChangelist),
    }),
    command({
      id: CommandId.FilesSelect,
      title: 'Select File',
      category,
      description:
        'Selects a file in the file browser, as clicking it would. The file must be in the directory currently open — navigate there first with navigation.open-dir.',
      run: (payload) => flows.selectFileUIFlow(payload.workdir, payload.path),
    }),
    command({
      id: CommandId.FilesClearSelection,
      title: 'Clear File Selection',
      category,
      description: 'Clears the file browser selection.',
      run: () => flows.clearFileSelectionUIFlow(),
    }),
    command({
      id: CommandId.NavigationBack,
      title: 'Back',
      category,
      description:
        'Undoes the last navigation-shaped action — a directory change or a workspace-view switch, whichever came last. Returns false when there is nothing to undo; check `app.history.canGoBack` first to tell that apart from a failure.',
      run: () => flows.goBackwardUIFlow(),
    }),
    command({
      id: CommandId.NavigationForward,
      title: 'Forward',
      category,
      description:
        'Redoes the next undone navigation-shaped action. Returns false when there is nothing to redo; see `app.history.canGoForward`.',
      run: () => flows.goForwardUIFlow(),
    }),
    command({
      id: CommandId.VersionViewSelectFile,
      title: 'Select File in Version View',
      category,
      description:
        'Selects a file in the version view. Refused when the version view is closed — check it is open before dispatching.',
      run: (payload) => flows.selectVersionViewFileUIFlow(payload.workdir, payload.path),
    }),
    command({
      id: CommandId.PreviewSelectFile,
      title: 'Select File in Preview',
      category,
      description: 'Selects the file shown in the preview pane. Refused when the pane is closed.',
      run: (payload) => flows.selectPreviewFileUIFlow(payload.workdir, payload.path),
    }),
  ];
}

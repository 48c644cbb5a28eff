import { WORKSPACE_VIEW_KEY_LIST } from '../../navigation/project-view-state.service.ts';
import { interactionMode, optionalText, text, workdir } from './fields.ts';

/** Where the window stands and what it shows. */
export const viewPayloads = {
  'navigation.open-dir': { path: text('string (local directory, workspace root, or depot path)') },
  'workspace.set-view': {
    workdir,
    view: text(
      `required, one of: ${WORKSPACE_VIEW_KEY_LIST.join(' | ')}. These are the names that app.navigation.activeView reports.`,
    ),
    focusChangelist: optionalText(
      "optional changelist number to reveal once the view switches. Only meaningful for 'shelves' (expands that shelf) and 'localVersions' (scrolls to that pending changelist); ignored otherwise.",
    ),
  },
  'files.select': {
    workdir,
    path: text('workspace-relative path of the file to select. Must live directly in the currently open directory.'),
  },
  'files.clear-selection': {},
  'navigation.back': {},
  'navigation.forward': {},
  'versionview.select-file': { workdir, path: text('workspace-relative path of the file to select.') },
  'preview.select-file': { workdir, path: text('workspace-relative path of the file to preview.') },
  'workspace.inspect-environment': {
    workdir,
    interaction: interactionMode(
      "required. 'promptUser' opens the inspector; 'callerDecided' opens nothing and reports the variables as `variables`.",
    ),
  },
};

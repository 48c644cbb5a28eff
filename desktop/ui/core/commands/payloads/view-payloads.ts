import type { InWorkspace, MayAsk } from './common-fields.ts';

type Nothing = Record<string, never>;
interface OneFile extends InWorkspace {
  path: string;
}

/** Where the window stands and what it shows. */
export interface ViewPayloads {
  'navigation.open-dir': { path: string };
  'workspace.set-view': InWorkspace & { view: string; focusChangelist?: string };
  'files.select': OneFile;
  'files.clear-selection': Nothing;
  'navigation.back': Nothing;
  'navigation.forward': Nothing;
  'versionview.select-file': OneFile;
  'preview.select-file': OneFile;
  'workspace.inspect-environment': InWorkspace & MayAsk;
}

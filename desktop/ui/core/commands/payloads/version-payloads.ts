import type { InWorkspace, MayAsk, MayAskAtGates } from './common-fields.ts';

interface Paths extends InWorkspace {
  /** From the root of the workspace, as everywhere in these. */
  paths: string[];
}

/** Local versions, and what they track. */
export interface VersionPayloads {
  'version.create': InWorkspace & { message?: string };
  'version.restore': InWorkspace & MayAskAtGates & { hash: string };
  'workspace.ignore-paths': Paths;
  'workspace.ignore-extensions': InWorkspace & { extensions: string[] };
  'workspace.include-files': Paths & MayAskAtGates;
  'workspace.exclude-files': Paths & MayAskAtGates;
  'workspace.refresh-status': InWorkspace & { discardIfInFlight?: boolean };
  'workspace.refresh-ignored-in-dir': InWorkspace & { relpath: string };
  'workspace.discard-all-changes': InWorkspace & MayAskAtGates;
  'workspace.discard-file-changes': Paths & MayAskAtGates;
  'workspace.squash-version': InWorkspace & MayAskAtGates & { target: string };
  'workspace.delete-version': InWorkspace & MayAskAtGates & { hash: string };
  'workspace.include-tree-view': InWorkspace & MayAsk & { include?: string[]; exclude?: string[] };
}

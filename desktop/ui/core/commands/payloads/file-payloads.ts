import type { InWorkspace, MayAsk, MayAskAtGates } from './common-fields.ts';

interface Paths extends InWorkspace {
  /** From the root of the workspace. */
  paths: string[];
}

/** Files as the server has them: claims, locks, and bringing them up to date. */
export interface FilePayloads {
  'files.checkout': Paths & MayAskAtGates & { changelist?: string };
  'files.refresh-server-data': Paths;
  'files.lock': Paths & MayAskAtGates;
  'files.refresh-all': InWorkspace & {
    patterns: string[];
    syncedOnly?: boolean;
    clearCache?: boolean;
    dir?: boolean;
  };
  'files.refresh-open': InWorkspace & { pattern: string; outdatedOnly?: boolean };
  'files.refresh-subdirs': InWorkspace & { directory: string };
  'files.release': Paths & MayAskAtGates;
  'files.unlock': Paths & MayAskAtGates;
  'files.open': InWorkspace & MayAskAtGates & { path: string };
  'files.sync': InWorkspace & MayAsk & { patterns: string[]; force?: boolean; dir?: boolean; rev?: string };
  'workspace.sync': InWorkspace & MayAskAtGates & { changelist: string; force?: boolean; stack?: boolean };
}

import type { InWorkspace, MayAsk, MayAskAtGates } from './common-fields.ts';

interface DepotPaths extends InWorkspace {
  /** As the server names them: "//depot/art/lamp.png". */
  paths: string[];
}

/** Changelists, from the changes found on the disk to the submit. */
export interface ChangelistPayloads {
  'changelist.create': InWorkspace;
  'changelist.delete': InWorkspace & MayAskAtGates & { changelist: string };
  'changelist.move-files': DepotPaths & { changelist: string };
  'changelist.move-files-to-new': DepotPaths;
  'changelist.update-description': InWorkspace & { changelist: string; description: string };
  'changelist.refresh-pending': InWorkspace & { discardIfInFlight?: boolean };
  'changelist.refresh-shelved': InWorkspace & { max?: number };
  'changelist.refresh-submitted': InWorkspace & { max?: number };
  'submit.changelist': InWorkspace &
    MayAskAtGates & { changelist: string; description?: string; squash?: boolean; updateVersionMessage?: boolean };
  'reconcile.detect': InWorkspace & MayAskAtGates & { changelist?: string };
  'reconcile.files': InWorkspace & MayAsk & { patterns: string[]; changelist?: string };
  'reconcile.included': InWorkspace & { changelist?: string };
  'reconcile.version': InWorkspace & { target?: string; changelist?: string };
}

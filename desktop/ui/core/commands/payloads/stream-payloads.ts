import type { InWorkspace, MayAsk, MayAskAtGates } from './common-fields.ts';

/** Every stream is named by its depot path. */
interface FromHere extends InWorkspace {
  currentStream: string;
}

/** Streams of the server, and the changes that flow between them. */
export interface StreamPayloads {
  'stream.refresh': FromHere;
  'stream.refresh-current-status': FromHere;
  'stream.load-children': InWorkspace & { stream: string };
  'stream.interchanges': InWorkspace & { stream: string; fromParent: boolean };
  'stream.switch': InWorkspace & MayAskAtGates & { stream: string };
  'stream.switch-picker': FromHere & MayAsk;
  'stream.merge-down': FromHere & { source: string };
  'stream.merge-down-picker': FromHere & MayAsk;
  'stream.copy-up': FromHere & { source: string };
  'stream.copy-up-picker': FromHere & MayAsk;
  'stream.revert-spec': InWorkspace & { changelist: string; stream: string };
}

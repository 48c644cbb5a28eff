import type { InWorkspace, MayAsk } from './common-fields.ts';

/** What is compared. Paths narrow a comparison to some files. */
export interface DiffPayloads {
  'diff.pending-changelist': InWorkspace & MayAsk & { changelist: string };
  'diff.pending-paths': InWorkspace & MayAsk & { paths: string[] };
  'diff.shelved': InWorkspace & MayAsk & { changelist: string; paths?: string[] };
  'diff.next-version': InWorkspace & MayAsk & { paths?: string[] };
  'diff.versions': InWorkspace & MayAsk & { fromHash: string; toHash: string };
  'diff.experiment-against-root': InWorkspace & MayAsk & { name: string; paths?: string[] };
}

export { openLocalConflictsModal } from './conflicts/open-local-conflicts-modal.ts';
export { ServerConflicts } from './conflicts/server-conflicts.ts';
export { isStreamFileType } from './diff/content-tests.ts';
export { DiffUIFlowService } from './diff/diff-flow.service.ts';
export { ViewerResult } from './diff/diff-state.ts';
export { FilePreviewFlow } from './preview/file-preview-flow.ts';
export { loadFilePreview } from './preview/load-file-preview.ts';
export { provideCompare } from './provide-compare.ts';

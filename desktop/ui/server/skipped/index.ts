export { FileOp } from './file-op.ts';
export { openSkippedItemsModal } from './open-skipped-items-modal.ts';
export { classifySkippedItems, describeSkipped, Resolvability, type SkippedItem } from './skipped-items.ts';

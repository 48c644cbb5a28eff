export * from './file-op.ts';
export * from './open-skipped-items-modal.ts';
export * from './skipped-items.ts';

export * from './can-preview-file.ts';
export * from './preview.service.ts';
export * from './thumbnail-attributes.service.ts';
export * from './thumbnail-queue.ts';

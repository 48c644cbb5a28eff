export { canPreviewFile } from './can-preview-file.ts';
export { defaultFileThumbnailUrl, isPlaceholderThumbnail, PreviewService } from './preview.service.ts';
export { type BrowsedFile, ThumbnailAttributesService } from './thumbnail-attributes.service.ts';
export { ThumbnailQueue } from './thumbnail-queue.ts';

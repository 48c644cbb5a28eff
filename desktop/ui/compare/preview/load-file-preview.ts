/** The preview, loaded when the first file is shown large. */
export const loadFilePreview = () =>
  import('./file-preview.component.ts').then((module) => module.FilePreviewComponent);

/*
 * Builds the menu entry that opens the large preview, offered for a single file that is on disk.
 */
import { inject } from '@angular/core';
import type { MenuTemplateItem } from '../../core/index.ts';
import { canPreviewFile } from '../../thumbnails/index.ts';
import type { ItemMenuFacts } from '../../widgets/index.ts';
import { FilePreviewFlow } from './file-preview-flow.ts';

/** Showing a file large, in the menus on files. */
export function previewMenuEntries(): (facts: ItemMenuFacts) => Promise<MenuTemplateItem[]> {
  // Injected here and not in the returned function, which runs later, when inject would have no
  // injection context.
  const flow = inject(FilePreviewFlow);
  return async ({ item, targets }) => [
    {
      label: 'Preview',
      hint: 'Space',
      visible: !item.stats.isDir && item.hasDiskData && targets.length === 1,
      enabled: await canPreviewFile(item.stats.abspath),
      click: () => void flow.previewFile(),
    },
  ];
}

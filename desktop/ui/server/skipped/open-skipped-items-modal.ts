import type { MatDialog } from '@angular/material/dialog';
import { openDialog } from '../../core/index.ts';
import type { SkippedItem } from './skipped-items.ts';

export interface SkippedItemsModalData {
  title: string;
  description: string;
  items: SkippedItem[];
}

export interface SkippedItemsModalResult {
  itemsToFix: SkippedItem[];
}

/** Shows which files were left alone and why; nothing when the dialog was dismissed. */
export async function openSkippedItemsModal(
  dialog: MatDialog,
  data: SkippedItemsModalData,
): Promise<SkippedItemsModalResult | undefined> {
  const { SkippedItemsModalComponent } = await import('./skipped-items-modal.component.ts');
  return openDialog(dialog, SkippedItemsModalComponent, data);
}

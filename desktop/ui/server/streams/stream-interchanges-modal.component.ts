import { Component, inject } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerArrowRight } from '@ng-icons/tabler-icons';
import { AppButtonComponent, DialogFrameComponent } from '../../core/index.ts';
import { FilePathComponent } from '../../widgets/index.ts';
import type { StreamInterchangesModalData } from './open-stream-modals.ts';
import { formatChangeTime } from './format-change-time.ts';

/** The changelists that wait on the way from one stream into its neighbour. */
@Component({
  selector: 'stream-interchanges-modal',
  imports: [AppButtonComponent, DialogFrameComponent, FilePathComponent, MatTooltip, NgIcon],
  viewProviders: [provideIcons({ tablerArrowRight })],
  templateUrl: './stream-interchanges-modal.component.html',
  styles: `
    .edge {
      display: flex;
      flex: none;
      flex-wrap: wrap;
      gap: var(--space-tight) var(--space);
      align-items: center;
    }
    .edge > .icon {
      color: var(--text-quiet);
    }
    .flow-word {
      padding: 0 var(--space);
      border-radius: var(--round-small);
      background: var(--blue-deep);
      color: var(--copy);
      font-size: var(--type-small);
      font-weight: var(--weight-heading);
    }
    .flow-word.merge {
      background: var(--green-deep);
      color: var(--merge);
    }
    .changes {
      max-height: 420px;
      border-radius: var(--round);
      background: var(--ground);
      overflow-y: auto;
      list-style: none;
    }
    .changes > li {
      display: grid;
      grid-template-columns: auto minmax(0, 1fr) auto;
      gap: var(--space-tight) var(--space);
      align-items: center;
      padding: var(--space) var(--space-wide);
    }
    .changes > li:nth-child(even) {
      background: var(--stripe);
    }
    .changes p {
      grid-column: 1 / -1;
      white-space: pre-line;
      overflow-wrap: anywhere;
      user-select: text;
    }
  `,
})
export class StreamInterchangesModalComponent {
  protected readonly data = inject<StreamInterchangesModalData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, { proceed: boolean }>>(MatDialogRef);

  protected readonly isMerge = this.data.verb === 'merge';
  protected readonly ends = this.data.fromParent
    ? { source: this.data.parent, target: this.data.stream }
    : { source: this.data.stream, target: this.data.parent };
  protected readonly canProceed = this.data.changes.length > 0;
  protected readonly timeOf = formatChangeTime;

  protected close(proceed: boolean): void {
    this.dialogRef.close({ proceed });
  }
}

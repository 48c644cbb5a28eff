import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerGitMerge } from '@ng-icons/tabler-icons';
import { AppButtonComponent, DialogFrameComponent } from '../../core/index.ts';
import { FilePathComponent, placeAfterKey } from '../../widgets/index.ts';
import { IntegrationDirection } from './integration-ways.ts';
import type { IntegrationSourceModalData } from './open-stream-modals.ts';

const texts = {
  [IntegrationDirection.MergeDown]: {
    title: 'Choose Stream To Merge Down',
    target: 'Merging down into',
    confirm: 'Merge Down',
  },
  [IntegrationDirection.CopyUp]: {
    title: 'Choose Stream To Copy Up',
    target: 'Copying up into',
    confirm: 'Copy Up',
  },
};

/** Which of several neighbours changes come from. */
@Component({
  selector: 'integration-source-modal',
  imports: [AppButtonComponent, DialogFrameComponent, FilePathComponent, NgIcon],
  viewProviders: [provideIcons({ tablerGitMerge })],
  template: `
    <orvik-dialog-frame
      id="id-orvik-copysource-modal"
      headingId="id-orvik-copysource-text-title"
      closeId="id-orvik-copysource-clickable-close-x"
      cancelId="id-orvik-copysource-clickable-cancel"
      [heading]="texts.title"
      (dismiss)="dialogRef.close()"
    >
      <p class="dialog-text" id="id-orvik-copysource-comparable-target">
        {{ texts.target }} <span class="selectable sensitive-data">{{ data.currentStream }}</span>
      </p>
      <div
        id="id-orvik-copysource-list"
        class="neighbours"
        role="listbox"
        tabindex="0"
        aria-label="Streams"
        [attr.aria-activedescendant]="selected() ? rowId(sources.indexOf(selected())) : null"
        (keydown)="onKey($event)"
      >
        @for (source of sources; track source; let row = $index) {
          <div
            class="file-row"
            role="option"
            [id]="rowId(row)"
            [attr.aria-selected]="source === selected()"
            (click)="selected.set(source)"
            (dblclick)="confirm()"
          >
            <ng-icon class="icon small" name="tablerGitMerge" />
            <orvik-file-path [id]="'id-orvik-copysource-comparable-child-path-' + row" [path]="source" />
          </div>
        }
      </div>
      <orvik-button
        dialogConfirm
        id="id-orvik-copysource-clickable-confirm"
        [label]="texts.confirm"
        [disabled]="!selected()"
        (click)="confirm()"
      />
    </orvik-dialog-frame>
  `,
  styles: `
    .selectable {
      user-select: text;
    }
    .neighbours {
      max-height: 320px;
      padding: var(--space-tight);
      border-radius: var(--round);
      background: var(--ground);
      overflow-y: auto;
    }
    .file-row {
      border-radius: var(--round-small);
      cursor: pointer;
    }
    .icon {
      color: var(--text-quiet);
    }
  `,
})
export class IntegrationSourceModalComponent {
  protected readonly data = inject<IntegrationSourceModalData>(MAT_DIALOG_DATA);
  protected readonly dialogRef = inject<MatDialogRef<unknown, { source: string }>>(MatDialogRef);
  protected readonly texts = texts[this.data.verb];
  protected readonly sources = [...this.data.sources].sort();
  protected readonly selected = signal('');
  protected readonly rowId = (row: number): string => `id-orvik-copysource-clickable-child-${row}`;

  protected onKey(event: KeyboardEvent): void {
    if (event.key === 'Enter') return this.confirm();
    const place = placeAfterKey(event.key, this.sources.indexOf(this.selected()), this.sources.length);
    if (place === undefined) return;
    event.preventDefault();
    this.selected.set(this.sources[place]!);
    document.getElementById(this.rowId(place))?.scrollIntoView({ block: 'nearest' });
  }

  protected confirm(): void {
    if (this.selected()) this.dialogRef.close({ source: this.selected() });
  }
}

import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef, type MatDialog } from '@angular/material/dialog';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerInfoCircle } from '@ng-icons/tabler-icons';
import { AppButtonComponent, ChoiceFieldComponent, DialogFrameComponent, openDialog } from '../../core/index.ts';
import { charsetKeys, CHARSET_LABELS, normalizeCharset } from './charset-labels.ts';

export interface CharsetModalData {
  title: string;
  /** May carry simple markup. */
  infoMessage?: string;
  /** A key or a label. */
  defaultCharset?: string;
}

export interface CharsetModalResult {
  proceed: boolean;
  xqcharset: string;
}

@Component({
  selector: 'app-charset-modal',
  imports: [AppButtonComponent, ChoiceFieldComponent, DialogFrameComponent, MatTooltip, NgIcon],
  viewProviders: [provideIcons({ tablerInfoCircle })],
  template: `
    <orvik-dialog-frame
      closeId="id-orvik-login-modal-clickable-charset-close"
      [closeTabindex]="-1"
      [heading]="data.title"
      (dismiss)="close(false)"
    >
      @if (data.infoMessage) {
        <p class="dialog-note" id="id-orvik-login-modal-comparable-charset-info" [innerHTML]="data.infoMessage"></p>
      }
      <div>
        <span class="label">
          <label for="id-orvik-login-modal-clickable-charset-input">Character Encoding</label>
          <ng-icon name="tablerInfoCircle" size="14px" [matTooltip]="help" />
        </span>
        <orvik-choice-field
          fieldId="id-orvik-login-modal-clickable-charset-input"
          fieldName="xqcharset"
          idStem="id-orvik-login-modal-clickable-charset"
          listLabel="Choose character encoding"
          [help]="help"
          [onlyOptions]="true"
          [options]="labels"
          [value]="label()"
          [isOpen]="isOpen()"
          (opened)="isOpen.set(true)"
          (closed)="isOpen.set(false)"
          (picked)="choose($event)"
          (entered)="close(true)"
        />
      </div>
      <orvik-button
        dialogCancel
        id="id-orvik-login-modal-clickable-charset-cancel"
        buttonType="secondary"
        label="Cancel"
        [tabindex]="-1"
        (click)="close(false)"
      />
      <orvik-button
        dialogConfirm
        id="id-orvik-login-modal-clickable-charset-complete"
        label="Complete"
        [tabindex]="-1"
        (click)="close(true)"
      />
    </orvik-dialog-frame>
  `,
  styles: `
    .label {
      display: flex;
      gap: var(--space-tight);
      align-items: center;
    }
  `,
})
export class CharsetModalComponent {
  protected readonly data = inject<CharsetModalData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, CharsetModalResult>>(MatDialogRef);
  protected readonly labels = charsetKeys.map((key) => CHARSET_LABELS[key]!);
  protected readonly help =
    'This is the character encoding used by the XQ Server. It is usually provided by your XQ administrator.';
  private readonly selected = signal(normalizeCharset(this.data.defaultCharset));
  protected readonly label = computed(() => CHARSET_LABELS[this.selected()]!);
  protected readonly isOpen = signal(false);

  protected choose(label: string): void {
    this.selected.set(normalizeCharset(label));
    this.isOpen.set(false);
  }

  protected close(proceed: boolean): void {
    this.dialogRef.close({ proceed, xqcharset: this.selected() });
  }
}

/** Asks for the character set of a server; resolves with nothing when the dialog was dismissed. */
export function openCharsetModal(dialog: MatDialog, data: CharsetModalData): Promise<CharsetModalResult | undefined> {
  return openDialog(dialog, CharsetModalComponent, data, { autoFocus: 'input' });
}

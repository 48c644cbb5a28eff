import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef, type MatDialog } from '@angular/material/dialog';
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
  imports: [AppButtonComponent, ChoiceFieldComponent, DialogFrameComponent],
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
      <orvik-choice-field
        label="Character Encoding"
        fieldName="xqcharset"
        idStem="id-orvik-login-modal-clickable-charset"
        listLabel="Choose character encoding"
        [help]="help"
        [onlyOptions]="true"
        [options]="labels"
        [value]="label()"
        (picked)="choose($event)"
        (entered)="close(true)"
      />
      <orvik-button
        dialogCancel
        id="id-orvik-login-modal-clickable-charset-cancel"
        buttonType="secondary"
        label="Cancel"
        (click)="close(false)"
      />
      <orvik-button
        dialogConfirm
        id="id-orvik-login-modal-clickable-charset-complete"
        label="Complete"
        (click)="close(true)"
      />
    </orvik-dialog-frame>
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

  protected choose(label: string): void {
    this.selected.set(normalizeCharset(label));
  }

  protected close(proceed: boolean): void {
    this.dialogRef.close({ proceed, xqcharset: this.selected() });
  }
}

/** Asks for the character set of a server; resolves with nothing when the dialog was dismissed. */
export function openCharsetModal(dialog: MatDialog, data: CharsetModalData): Promise<CharsetModalResult | undefined> {
  return openDialog(dialog, CharsetModalComponent, data, { autoFocus: 'input' });
}

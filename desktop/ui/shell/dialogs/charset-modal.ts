import { CdkConnectedOverlay, CdkOverlayOrigin } from '@angular/cdk/overlay';
import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef, type MatDialog } from '@angular/material/dialog';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerCheck, tablerInfoCircle, tablerMenuDeep } from '@ng-icons/tabler-icons';
import { AppButtonComponent, DialogFrameComponent, openDialog } from '../../core/index.ts';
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
  imports: [AppButtonComponent, CdkConnectedOverlay, CdkOverlayOrigin, DialogFrameComponent, MatTooltip, NgIcon],
  viewProviders: [provideIcons({ tablerCheck, tablerInfoCircle, tablerMenuDeep })],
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
        <div class="box" cdkOverlayOrigin #origin="cdkOverlayOrigin" #box>
          <input
            class="field"
            id="id-orvik-login-modal-clickable-charset-input"
            name="xqcharset"
            readonly
            role="combobox"
            aria-haspopup="listbox"
            aria-controls="charset-list"
            [attr.aria-description]="help"
            [attr.aria-expanded]="isOpen()"
            [attr.aria-activedescendant]="isOpen() ? optionId(active()) : null"
            [value]="labels[selected()]"
            (click)="open()"
            (keydown)="keydown($event)"
          />
          <orvik-button
            id="id-orvik-login-modal-clickable-charset-dropdown"
            buttonType="transparent"
            icon="tablerMenuDeep"
            iconSize="14px"
            ariaLabel="Choose character encoding"
            matTooltip="Choose character encoding"
            [tabindex]="-1"
            (click)="open()"
          />
        </div>
        <ng-template
          cdkConnectedOverlay
          [cdkConnectedOverlayOrigin]="origin"
          [cdkConnectedOverlayOpen]="isOpen()"
          [cdkConnectedOverlayWidth]="box.offsetWidth"
          [cdkConnectedOverlayDisableClose]="true"
          (overlayOutsideClick)="box.contains($any($event.target)) || isOpen.set(false)"
          (attach)="scrollToActive()"
        >
          <div class="menu" id="charset-list" role="listbox" aria-label="Character Encoding">
            @for (key of keys; track key; let index = $index) {
              <div
                class="menu-item"
                role="option"
                [id]="optionId(index)"
                [class.active]="index === active()"
                [attr.aria-selected]="key === selected()"
                (pointerenter)="active.set(index)"
                (click)="choose(key)"
              >
                @if (key === selected()) {
                  <ng-icon name="tablerCheck" size="14px" />
                }
                <span class="menu-label">{{ labels[key] }}</span>
              </div>
            }
          </div>
        </ng-template>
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
    .box {
      position: relative;
    }
    .field {
      padding-inline-end: 32px;
      cursor: pointer;
    }
    orvik-button[icon] {
      position: absolute;
      inset: 2px 2px auto auto;
    }
    .menu {
      width: 100%;
      max-height: min(320px, 50vh);
      margin-block: var(--space-tight);
    }
  `,
})
export class CharsetModalComponent {
  protected readonly data = inject<CharsetModalData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, CharsetModalResult>>(MatDialogRef);
  protected readonly keys = charsetKeys;
  protected readonly labels = CHARSET_LABELS;
  protected readonly help =
    'This is the character encoding used by the XQ Server. It is usually provided by your XQ administrator.';
  protected readonly selected = signal(normalizeCharset(this.data.defaultCharset));
  protected readonly isOpen = signal(false);
  /** Position of the entry that the arrow keys have reached. */
  protected readonly active = signal(0);
  private readonly selectedIndex = computed(() => this.keys.indexOf(this.selected()));

  protected optionId(index: number): string {
    return `id-orvik-login-modal-clickable-charset-option-${index}`;
  }

  protected open(): void {
    this.active.set(this.selectedIndex());
    this.isOpen.set(true);
  }

  protected choose(key: string): void {
    this.selected.set(normalizeCharset(key));
    this.isOpen.set(false);
  }

  protected close(proceed: boolean): void {
    this.dialogRef.close({ proceed, xqcharset: this.selected() });
  }

  /** No button of this dialog takes part in the Tab order, so the field answers for all of them. */
  protected keydown(event: KeyboardEvent): void {
    if (event.key === 'Tab') return this.isOpen.set(false);
    if (!(this.isOpen() ? this.keydownOpen(event.key) : this.keydownClosed(event.key))) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private keydownClosed(key: string): boolean {
    if (key === 'Enter') this.close(true);
    else if (key === 'ArrowDown' || key === 'ArrowUp' || key === ' ') this.open();
    else return false;
    return true;
  }

  private keydownOpen(key: string): boolean {
    const last = this.keys.length - 1;
    if (key === 'Enter' || key === ' ') this.choose(this.keys[this.active()]!);
    else if (key === 'Escape') this.isOpen.set(false);
    else if (key === 'ArrowDown') this.moveTo(Math.min(this.active() + 1, last));
    else if (key === 'ArrowUp') this.moveTo(Math.max(this.active() - 1, 0));
    else if (key === 'Home') this.moveTo(0);
    else if (key === 'End') this.moveTo(last);
    else if (key.length === 1) this.moveTo(this.nextBeginningWith(key));
    else return false;
    return true;
  }

  private nextBeginningWith(letter: string): number {
    const from = this.active() + 1;
    const inOrder = [...this.keys.slice(from), ...this.keys.slice(0, from)];
    const found = inOrder.find((key) => this.labels[key]!.toLowerCase().startsWith(letter.toLowerCase()));
    return found ? this.keys.indexOf(found) : this.active();
  }

  private moveTo(index: number): void {
    this.active.set(index);
    this.scrollToActive();
  }

  protected scrollToActive(): void {
    document.getElementById(this.optionId(this.active()))?.scrollIntoView({ block: 'nearest' });
  }
}

/** Asks for the character set of a server; resolves with nothing when the dialog was dismissed. */
export function openCharsetModal(dialog: MatDialog, data: CharsetModalData): Promise<CharsetModalResult | undefined> {
  return openDialog(dialog, CharsetModalComponent, data, { autoFocus: 'input' });
}

import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef, type MatDialog } from '@angular/material/dialog';
import {
  AppButtonComponent,
  DIALOG_WIDTH,
  DialogFrameComponent,
  hasWritten,
  openDialog,
  type ButtonType,
} from '../../core/index.ts';

export interface GenericModalAction {
  id: number;
  label: string;
  buttonType: ButtonType;
}

export interface GenericModalData {
  title?: string;
  /** Plain text; its line breaks show. */
  infoMessage?: string;
  /** The message is what a file says: every blank in it counts. */
  isFileText?: boolean;
  actions: GenericModalAction[];
  checkboxes?: { id: string; label: string; defaultChecked?: boolean }[];
  media?: { type: 'image' | 'video'; path: string };
  /** Leaves the actions as the only way out. */
  hideCancel?: boolean;
  /** Whoever presses Enter without reading goes back. That holds for every `warning` anyway. */
  enterCancels?: boolean;
}

export interface GenericModalResult {
  proceed: boolean;
  action: GenericModalAction;
  checkboxValues: Record<string, boolean>;
}

const noAction: GenericModalAction = { label: '', id: -1, buttonType: 'primary' };

@Component({
  selector: 'app-generic-modal',
  imports: [AppButtonComponent, DialogFrameComponent],
  template: `
    <orvik-dialog-frame
      [heading]="data.title || 'This is awkward'"
      [closeId]="data.hideCancel ? '' : 'id-orvik-generic-modal-clickable-close'"
      [cancelId]="data.hideCancel ? '' : 'id-orvik-generic-modal-clickable-cancel'"
      (dismiss)="cancel()"
    >
      <p
        class="dialog-note"
        id="id-orvik-generic-modal-comparable-info-message"
        [class.file-text]="data.isFileText"
        [textContent]="data.infoMessage || 'You should not be here. Please leave.'"
      ></p>
      @for (checkbox of data.checkboxes; track checkbox.id) {
        <label class="check-line">
          <input
            class="checkbox"
            type="checkbox"
            [checked]="checkboxValues[checkbox.id]"
            (change)="checkboxValues[checkbox.id] = !checkboxValues[checkbox.id]"
          />{{ checkbox.label }}
        </label>
      }
      @if (data.media; as media) {
        @if (media.type === 'image') {
          <img [src]="media.path" alt="" />
        } @else if (videoFailed()) {
          <p class="empty">Could not load video.</p>
        } @else {
          <video
            autoplay
            loop
            playsinline
            [muted]="true"
            [controls]="pointerOnVideo()"
            (pointerenter)="pointerOnVideo.set(true)"
            (pointerleave)="pointerOnVideo.set(false)"
          >
            <source type="video/mp4" [src]="media.path" (error)="videoFailed.set(true)" />
          </video>
        }
      }
      @for (action of data.actions; track $index) {
        <orvik-button
          dialogConfirm
          class="risky"
          [buttonType]="action.buttonType"
          [label]="action.label"
          [id]="'id-orvik-generic-modal-clickable-action-' + $index"
          (click)="choose(action)"
        />
      }
    </orvik-dialog-frame>
  `,
  styles: `
    .file-text {
      font-family: var(--font-code);
      white-space: pre-wrap;
    }
    img,
    video {
      display: block;
      width: 100%;
      border-radius: var(--round-card);
    }
  `,
})
export class GenericModalComponent {
  protected readonly data = inject<GenericModalData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, GenericModalResult>>(MatDialogRef);
  protected readonly checkboxValues: Record<string, boolean> = Object.fromEntries(
    (this.data.checkboxes ?? []).map(({ id, defaultChecked = false }) => [id, defaultChecked]),
  );
  protected readonly pointerOnVideo = signal(false);
  protected readonly videoFailed = signal(false);

  protected choose(action: GenericModalAction): void {
    this.dialogRef.close({ proceed: true, action, checkboxValues: { ...this.checkboxValues } });
  }

  protected cancel(): void {
    this.dialogRef.close({ proceed: false, action: noAction, checkboxValues: {} });
  }
}

/** Asks the user to confirm or to choose; resolves with nothing when the dialog was dismissed. */
export function openGenericModal(
  dialog: MatDialog,
  data: GenericModalData,
  width = DIALOG_WIDTH,
): Promise<GenericModalResult | undefined> {
  // The Enter key takes the next step, unless that loses work. No end of a text does.
  const isRisky = data.enterCancels || data.actions[0]?.buttonType === 'warning';
  const first = !data.hideCancel && isRisky ? 'cancel' : 'action-0';
  const autoFocus = hasWritten() ? 'dialog' : `#id-orvik-generic-modal-clickable-${first} button`;
  return openDialog(dialog, GenericModalComponent, data, { width, autoFocus, disableClose: data.hideCancel });
}

import { Component, inject, input, output } from '@angular/core';
import { MatDialogRef } from '@angular/material/dialog';
import type { ServerUser } from '../../connection/index.ts';
import { AppButtonComponent, DialogFrameComponent } from '../../core/index.ts';
import { type DialogProblem, ErrorBannerComponent } from './error-banner.component.ts';

/** What the dialogs that make a workspace have in common: the problem and the server above, the two buttons below. */
@Component({
  selector: 'orvik-creation-frame',
  imports: [AppButtonComponent, DialogFrameComponent, ErrorBannerComponent],
  template: `
    <orvik-dialog-frame
      [id]="id('text-dialog')"
      [heading]="heading()"
      [headingId]="id('comparable-title')"
      [closeId]="id('clickable-close')"
      (dismiss)="dialogRef.close()"
    >
      <orvik-error-banner [problem]="problem()" />
      @if (server(); as server) {
        <div class="server">
          <span>Server: <b class="sensitive-data" [id]="id('comparable-xqport')">{{ server.xqport }}</b></span>
          <span>User: <b class="sensitive-data" [id]="id('comparable-xquser')">{{ server.xquser }}</b></span>
        </div>
      }
      <ng-content />
      <orvik-button
        dialogCancel
        buttonType="secondary"
        label="Back"
        [id]="id('clickable-back')"
        (click)="back.emit()"
      />
      <orvik-button
        dialogConfirm
        [id]="id('clickable-create')"
        [label]="createLabel()"
        [disabled]="!canCreate()"
        (click)="create.emit()"
      />
    </orvik-dialog-frame>
  `,
  styles: `
    :host {
      display: contents;
    }
    .server {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-hair) var(--space-section);
      color: var(--text-quiet);
    }
    b {
      color: var(--text);
      font-weight: var(--weight-label);
      overflow-wrap: anywhere;
    }
  `,
})
export class CreationFrameComponent {
  protected readonly dialogRef = inject<MatDialogRef<unknown>>(MatDialogRef);

  /** The dialog's own part of its element ids. */
  readonly dialog = input.required<string>();
  readonly heading = input.required<string>();
  readonly problem = input.required<DialogProblem | undefined>();
  /** The server with which the workspace will work, and as whom. */
  readonly server = input<ServerUser>();
  readonly createLabel = input.required<string>();
  readonly canCreate = input.required<boolean>();
  readonly back = output();
  readonly create = output();

  protected id(part: string): string {
    return `id-orvik-${this.dialog()}-${part}`;
  }
}

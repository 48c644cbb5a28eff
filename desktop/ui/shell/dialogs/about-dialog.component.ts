import { Component, inject } from '@angular/core';
import { MatDialogRef } from '@angular/material/dialog';
import { MatTooltip } from '@angular/material/tooltip';
import { manifest } from '../../../app/shared/manifest.ts';
import {
  AppButtonComponent,
  DialogFrameComponent,
  getAppVersionString,
  NamedTooltipDirective,
  SystemService,
} from '../../core/index.ts';

@Component({
  selector: 'orvik-about-dialog',
  imports: [AppButtonComponent, DialogFrameComponent, MatTooltip, NamedTooltipDirective],
  template: `
    <orvik-dialog-frame heading="About" closeId="id-orvik-about-clickable-close-x" (dismiss)="close()">
      <div class="about">
        <img src="wordmark.svg" alt="" />
        <strong>{{ productName }}</strong>
        <p class="dialog-text">Your files, their versions, and the server that your team shares.</p>
        <code id="id-orvik-about-comparable-version">{{ version }}</code>
      </div>
      <orvik-button
        dialogCancel
        id="id-orvik-about-clickable-copy"
        buttonType="secondary"
        label="Copy Version"
        matTooltip=""
        tooltipName="copy-version"
        (click)="copy()"
      />
      <orvik-button dialogConfirm id="id-orvik-about-clickable-close" label="Close" (click)="close()" />
    </orvik-dialog-frame>
  `,
  styles: `
    orvik-dialog-frame {
      height: 100%;
    }
    .about {
      display: grid;
      flex: 1;
      align-content: center;
      justify-items: center;
      gap: var(--space);
      text-align: center;
    }
    img {
      width: 128px;
      margin-bottom: var(--space);
    }
    strong {
      font-size: var(--type-title);
      font-weight: var(--weight-heading);
    }
    code {
      color: var(--text-quiet);
      user-select: text;
    }
  `,
})
export class AboutDialogComponent {
  protected readonly productName = manifest.productName;
  protected readonly version = getAppVersionString();
  private readonly dialogRef = inject(MatDialogRef);
  private readonly systemService = inject(SystemService);

  protected copy(): void {
    void this.systemService.copyTextToClipboard(undefined, 'copy-version', this.version);
  }

  protected close(): void {
    this.dialogRef.close();
  }
}

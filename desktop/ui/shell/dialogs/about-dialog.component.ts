import { Component, inject } from '@angular/core';
import { MatDialogRef, type MatDialog } from '@angular/material/dialog';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { manifest } from '../../../app/shared/manifest.ts';
import { AppButtonComponent, DialogFrameComponent, getAppVersionString, openDialog, SystemService } from '../../core/index.ts';
import { orvikMark } from '../frame/sidebar-icons.ts';

@Component({
  selector: 'orvik-about-dialog',
  imports: [AppButtonComponent, DialogFrameComponent, NgIcon],
  viewProviders: [provideIcons({ orvikMark })],
  template: `
    <orvik-dialog-frame heading="About" closeId="id-orvik-about-clickable-close-x" (dismiss)="close()">
      <div class="about">
        <ng-icon name="orvikMark" size="72px" />
        <strong>{{ productName }}</strong>
        <p class="dialog-text">The workshop's memory: your files, their versions, and the server that your team shares.</p>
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
    ng-icon {
      color: var(--selection-rim);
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
    this.systemService.copyTextToClipboard(undefined, 'copy-version', this.version);
  }

  protected close(): void {
    this.dialogRef.close();
  }
}

export function openAboutDialog(dialog: MatDialog): Promise<void> {
  return openDialog(dialog, AboutDialogComponent, undefined, {
    width: '550px',
    height: '350px',
    backdropClass: ['cdk-overlay-dark-backdrop', 'backdrop-class'],
    panelClass: 'about-dialog-container',
  });
}

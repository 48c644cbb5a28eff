import { Component, inject, signal } from '@angular/core';
import { MatDialogRef } from '@angular/material/dialog';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { firstValueFrom } from 'rxjs';
import { errorToMessage } from '../../backend/index.ts';
import {
  AppButtonComponent,
  DialogFrameComponent,
  DiskNavigationService,
  LoggerService,
  NamedTooltipDirective,
  Prefs,
  SystemService,
} from '../../core/index.ts';
import { ConsolidatedServerService } from '../../connection/index.ts';
import { diagnosticReport } from './diagnostic-report.ts';

@Component({
  selector: 'diagnose-modal-dialog',
  imports: [AppButtonComponent, DialogFrameComponent, MatTooltip, NamedTooltipDirective, NgIcon],
  viewProviders: [provideIcons({ phosphorCircleNotch })],
  template: `
    <orvik-dialog-frame
      heading="Help us Diagnose"
      closeId="id-orvik-diagnose-modal-clickable-close"
      cancelId="id-orvik-diagnose-modal-clickable-cancel"
      (dismiss)="close()"
    >
      <p class="dialog-text">
        The info below includes environment details about your app, system, workspace, and servers. Our support might
        ask you to share this information to help diagnose issues.
      </p>
      <div
        class="report"
        tabindex="0"
        role="region"
        aria-label="Diagnostic information"
        [attr.aria-busy]="text() === null"
      >
        @if (text() === null) {
          <ng-icon
            class="spinner"
            id="id-orvik-diagnose-modal-comparable-loading"
            name="phosphorCircleNotch"
            size="24px"
          />
        } @else if (text()) {
          <pre class="sensitive-data" id="id-orvik-diagnose-modal-comparable-diagnostic-text">{{ text() }}</pre>
        }
      </div>
      <orvik-button
        dialogConfirm
        id="id-orvik-diagnose-modal-clickable-copy"
        label="Copy to Clipboard"
        matTooltip=""
        tooltipName="copy-info-to-clipboard"
        (click)="copy()"
      />
    </orvik-dialog-frame>
  `,
  styles: `
    .report {
      flex: 1;
      min-height: 120px;
      padding: var(--space-wide);
      overflow: auto;
      border-radius: var(--round-card);
      background: var(--ground);
    }
    .report[aria-busy='true'] {
      display: grid;
      place-items: center;
      color: var(--text-quiet);
    }
    pre {
      margin: 0;
      font: var(--type-small) / var(--line-small) var(--font-code);
      white-space: pre-wrap;
      word-break: break-all;
      user-select: text;
    }
  `,
})
export class DiagnoseModalComponent {
  /** Null while the report is being made. */
  protected readonly text = signal<string | null>(null);
  private readonly dialogRef = inject(MatDialogRef);
  private readonly systemService = inject(SystemService);
  private readonly diskNavigationService = inject(DiskNavigationService);
  private readonly loggerService = inject(LoggerService);
  private readonly knownServers = inject(ConsolidatedServerService);

  constructor() {
    void this.gather();
  }

  private async gather(): Promise<void> {
    try {
      const { absPath, workspacePath } = this.diskNavigationService.getCurrentNavigation();
      const log = await firstValueFrom(this.loggerService.getLogStream());
      const workdir = workspacePath || absPath || Prefs.getPath('home');
      this.text.set(await diagnosticReport({ workdir, absPath, xqservers: this.knownServers.GetServers(), log }));
    } catch (error) {
      this.text.set(errorToMessage(error));
    }
  }

  protected copy(): void {
    const text = this.text();
    if (text !== null) void this.systemService.copyTextToClipboard(undefined, 'copy-info-to-clipboard', text);
  }

  protected close(): void {
    this.dialogRef.close();
  }
}

import { CdkVirtualScrollViewport, ScrollingModule } from '@angular/cdk/scrolling';
import { afterRenderEffect, Component, computed, inject, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { provideIcons } from '@ng-icons/core';
import { tablerClearAll, tablerCopy, tablerEye } from '@ng-icons/tabler-icons';
import {
  LogSeverity,
  LoggerService,
  IconButtonComponent,
  NamedTooltipDirective,
  SystemService,
  type LogEntry,
  consume,
} from '../../core/index.ts';
import { getLoggerLabel, logAsText, rowsOf, timeOfDay, type LogRow } from './log-lines.ts';

/** Shows the window's log. Nothing can be typed into it. */
@Component({
  selector: 'app-terminal',
  imports: [IconButtonComponent, NamedTooltipDirective, ScrollingModule],
  viewProviders: [provideIcons({ tablerClearAll, tablerCopy, tablerEye })],
  templateUrl: './log-console.component.html',
  styleUrl: './log-console.component.css',
})
export class LogConsoleComponent {
  private readonly logger = inject(LoggerService);
  private readonly system = inject(SystemService);

  protected readonly allLogs = toSignal(this.logger.getLogStream(), { initialValue: [] as LogEntry[] });
  protected readonly selectedLogger = signal<string | undefined>(undefined);
  // By character code, as sort() does: capitals come first.
  protected readonly loggerNames = computed(() => [...new Set(this.allLogs().map((log) => log.loggerName))].sort());
  protected readonly filteredLogs = computed(() => {
    const selected = this.selectedLogger();
    return selected === undefined ? this.allLogs() : this.allLogs().filter((log) => log.loggerName === selected);
  });

  protected readonly rows = computed(() => this.filteredLogs().flatMap(rowsOf));

  private readonly lines = viewChild(CdkVirtualScrollViewport);
  private showsNewest = true;

  constructor() {
    afterRenderEffect(() => {
      this.rows();
      const lines = this.lines();
      // The list learns its height a moment later.
      if (lines && this.showsNewest) requestAnimationFrame(() => lines.scrollTo({ bottom: 0 }));
    });
  }

  /** New lines push nobody away who has scrolled back. */
  protected noticeScroll(lines: HTMLElement): void {
    this.showsNewest = lines.scrollHeight - lines.scrollTop - lines.clientHeight < 20;
  }

  protected readonly getLoggerLabel = getLoggerLabel;
  protected readonly timeOfDay = timeOfDay;
  protected readonly severityClass = {
    [LogSeverity.Normal]: '',
    [LogSeverity.Warning]: 'warning',
    [LogSeverity.Error]: 'error',
  };
  protected readonly trackByEntry = (index: number, { log }: LogRow): string =>
    `${log.timestamp.toISOString()}-${index}`;

  protected onClearSelection(): void {
    this.selectedLogger.set(undefined);
  }

  protected selectLogger(name: string): void {
    this.selectedLogger.set(name);
  }

  protected clearAllLogs(): void {
    this.logger.clearAllLogs();
  }

  protected onCopyAllLogsToClipboard(event: Event): void {
    consume(event);
    const button = event.currentTarget as HTMLElement;
    void this.system.copyTextToClipboard(button, 'copy-all-logs', logAsText(this.allLogs()));
  }
}

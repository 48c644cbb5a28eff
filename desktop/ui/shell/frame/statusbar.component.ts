import { Component, DestroyRef, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { provideIcons } from '@ng-icons/core';
import { tablerLayoutBottombarCollapse, tablerLayoutBottombarExpand } from '@ng-icons/tabler-icons';
import { AppButtonComponent, LayoutService } from '../../core/index.ts';
import { LogConsoleComponent } from './log-console.component.ts';

const lowest = 100;
/** The part of the window that the console may take. */
const highest = 0.8;

/** The bar along the bottom of the window, and the developer console that opens from it. */
@Component({
  selector: 'app-statusbar',
  imports: [AppButtonComponent, LogConsoleComponent],
  viewProviders: [provideIcons({ tablerLayoutBottombarCollapse, tablerLayoutBottombarExpand })],
  template: `
    @if (open()) {
      <div
        class="resize-handle"
        role="separator"
        aria-orientation="horizontal"
        aria-label="Height of the developer console"
        tabindex="0"
        [attr.aria-valuenow]="height()"
        [attr.aria-valuemin]="lowest"
        (mousedown)="startResize($event)"
        (keydown.arrowup)="nudge($event, 20)"
        (keydown.arrowdown)="nudge($event, -20)"
      ></div>
    }
    <div class="statusbar">
      <span class="console-button">
        <orvik-button
          buttonType="transparent"
          iconSize="14px"
          ariaLabel="Developer Console"
          [icon]="open() ? 'tablerLayoutBottombarCollapse' : 'tablerLayoutBottombarExpand'"
          (click)="toggleStatusbar()"
        />
        <span class="tooltip" aria-hidden="true">Developer Console <kbd class="key">Ctrl+\`</kbd></span>
      </span>
    </div>
    @if (open()) {
      <app-terminal />
    }
  `,
  styleUrl: './statusbar.component.css',
})
export class StatusbarComponent {
  private readonly layout = inject(LayoutService);
  protected readonly open = toSignal(this.layout.statusbarCollapsedOpen$);
  protected readonly height = toSignal(this.layout.terminalHeight$);
  protected readonly lowest = lowest;
  private resizing?: AbortController;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.stopResize());
  }

  protected toggleStatusbar(): void {
    this.layout.toggleStatusbar();
  }

  protected startResize(event: MouseEvent): void {
    event.preventDefault();
    const dragStartY = event.clientY;
    const dragStartHeight = this.layout.terminalHeight;
    document.body.style.cursor = 'ns-resize';
    this.resizing = new AbortController();
    const { signal } = this.resizing;
    addEventListener('mousemove', (move) => this.resize(dragStartHeight + dragStartY - move.clientY), { signal });
    addEventListener('mouseup', () => this.stopResize(), { signal });
  }

  protected nudge(event: Event, by: number): void {
    event.preventDefault();
    this.resize(this.layout.terminalHeight + by);
  }

  private resize(height: number): void {
    this.layout.setTerminalHeight(Math.max(lowest, Math.min(highest * innerHeight, height)));
  }

  private stopResize(): void {
    if (!this.resizing) return;
    this.resizing.abort();
    this.resizing = undefined;
    document.body.style.cursor = '';
  }
}

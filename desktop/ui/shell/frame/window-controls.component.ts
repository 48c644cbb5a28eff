import { Component, computed, inject, signal } from '@angular/core';
import { provideIcons } from '@ng-icons/core';
import {
  tablerDroplet,
  tablerEye,
  tablerEyeOff,
  tablerMinus,
  tablerPin,
  tablerPinned,
  tablerSquare,
  tablerSquares,
  tablerX,
} from '@ng-icons/tabler-icons';
import { HostBridge, IconButtonComponent, host, type WindowState, consume } from '../../core/index.ts';
import { DragWindowDirective } from './drag-window.directive.ts';
import { OneStopDirective } from '../../widgets/index.ts';

/** Every element with the class "sensitive-data" is drawn through the filter in this style variable. */
const blurVariable = '--globalFontFilter';
const blur = 'blur(8px) grayscale(100%)';

const seeThrough = 0.8;
const thinnest = 0.25;
const wheelStep = 0.05;

/** The window's top row: a region to drag it by, three switches of its view, and its controls where the system draws none. */
@Component({
  selector: 'orvik-window-controls',
  imports: [DragWindowDirective, IconButtonComponent, OneStopDirective],
  viewProviders: [
    provideIcons({
      tablerDroplet,
      tablerEye,
      tablerEyeOff,
      tablerMinus,
      tablerPin,
      tablerPinned,
      tablerSquare,
      tablerSquares,
      tablerX,
    }),
  ],
  host: { '(window:resize)': 'refreshWindowIsMaximized()', '(window:focus)': 'refreshWindowIsMaximized()' },
  template: `<div class="window-row" role="toolbar" aria-label="Window" orvikDragWindow orvikOneStop>
    <button
      iconButton="Show/Hide Sensitive Data"
      [icon]="ciaMode() ? 'tablerEyeOff' : 'tablerEye'"
      [attr.aria-pressed]="ciaMode()"
      (click)="toggleCiaMode()"
    ></button>
    <button
      iconButton="Window Opacity (click or scroll)"
      icon="tablerDroplet"
      [hint]="state()?.canSetOpacity === false ? noOpacity : ''"
      [attr.aria-pressed]="windowTransparent()"
      [attr.aria-disabled]="state()?.canSetOpacity === false || null"
      (click)="toggleOpacity()"
      (wheel)="wheel($event)"
    ></button>
    <button
      iconButton="Always on Top"
      [icon]="windowOnTop() ? 'tablerPinned' : 'tablerPin'"
      [hint]="state()?.canStayOnTop === false ? noTop : ''"
      [attr.aria-pressed]="windowOnTop()"
      [attr.aria-disabled]="state()?.canStayOnTop === false || null"
      (click)="toggleOnTop()"
    ></button>
    @if (showWindowControls) {
      <button
        iconButton="Minimize"
        icon="tablerMinus"
        [matTooltipDisabled]="true"
        class="apart"
        (click)="bridge.window.minimize()"
      ></button>
      <button
        [iconButton]="windowIsMaximized() ? 'Restore' : 'Maximize'"
        [icon]="windowIsMaximized() ? 'tablerSquares' : 'tablerSquare'"
        iconSize="tiny"
        [matTooltipDisabled]="true"
        (click)="maximize()"
      ></button>
      <button
        iconButton="Close"
        icon="tablerX"
        [matTooltipDisabled]="true"
        class="window-close"
        (click)="bridge.window.close()"
      ></button>
    }
  </div>`,
})
export class WindowControlsComponent {
  protected readonly bridge = inject(HostBridge);
  protected readonly showWindowControls = host().boot.ownFrame;
  protected readonly noOpacity = 'This system has no way to make a window transparent.';
  protected readonly noTop = 'This system has no way to keep a window on top.';

  protected readonly ciaMode = signal(document.documentElement.style.getPropertyValue(blurVariable) !== '');
  protected readonly state = signal<WindowState | undefined>(undefined);
  protected readonly windowTransparent = computed(() => (this.state()?.opacity ?? 1) < 1);
  protected readonly windowOnTop = computed(() => this.state()?.alwaysOnTop ?? false);
  protected readonly windowIsMaximized = computed(() => this.state()?.maximized ?? false);

  constructor() {
    void this.refreshWindowIsMaximized();
  }

  protected async refreshWindowIsMaximized(): Promise<void> {
    this.state.set(await this.bridge.window.state());
  }

  protected toggleCiaMode(): void {
    this.ciaMode.update((on) => !on);
    document.documentElement.style.setProperty(blurVariable, this.ciaMode() ? blur : '');
  }

  protected toggleOpacity(): Promise<void> {
    return this.setOpacity(() => (this.windowTransparent() ? 1 : seeThrough));
  }

  protected wheel(event: WheelEvent): Promise<void> {
    consume(event);
    return this.setOpacity((now) => now + (event.deltaY < 0 ? wheelStep : -wheelStep));
  }

  private async setOpacity(next: (now: number) => number): Promise<void> {
    const state = this.state();
    if (!state?.canSetOpacity) return;
    const opacity = Math.min(1, Math.max(thinnest, next(state.opacity)));
    this.state.set({ ...state, opacity });
    await this.bridge.window.setOpacity(opacity);
  }

  protected async toggleOnTop(): Promise<void> {
    const state = this.state();
    if (!state?.canStayOnTop) return;
    this.state.set({ ...state, alwaysOnTop: !state.alwaysOnTop });
    await this.bridge.window.setAlwaysOnTop(!state.alwaysOnTop);
  }

  protected async maximize(): Promise<void> {
    if (this.state()?.fullscreen) await this.bridge.window.toggleFullscreen();
    else await this.bridge.window.toggleMaximize();
    await this.refreshWindowIsMaximized();
  }
}

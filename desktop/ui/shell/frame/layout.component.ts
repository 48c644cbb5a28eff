import { Component, ElementRef, Injector, afterNextRender, effect, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router, RouterOutlet, Scroll } from '@angular/router';
import { provideIcons } from '@ng-icons/core';
import { tablerMenu2 } from '@ng-icons/tabler-icons';
import {
  DiskNavigationService,
  host,
  IconButtonComponent,
  type KeyboardPlace,
  LayoutService,
  keyboardPlace,
  returnToPlace,
} from '../../core/index.ts';
import { DragWindowDirective } from './drag-window.directive.ts';
import { SidebarComponent } from './sidebar.component.ts';
import { SplashScreenService } from './splash-screen.service.ts';
import { StatusbarComponent } from './statusbar.component.ts';
import { ToolbarComponent } from './toolbar.component.ts';

/** An anchor may be drawn a moment after the scroll that looks for it. */
const anchorDelay = 100;

/** The frame around every screen but the welcome and the error screen. */
@Component({
  selector: 'vex-layout',
  imports: [
    DragWindowDirective,
    IconButtonComponent,
    RouterOutlet,
    SidebarComponent,
    StatusbarComponent,
    ToolbarComponent,
  ],
  viewProviders: [provideIcons({ tablerMenu2 })],
  host: { '(document:keydown.escape)': 'closeFloating()' },
  template: `
    <div class="frame" [style.grid-template-rows]="'minmax(0, 1fr) ' + statusbarHeight()">
      <!-- Cut, copy and paste are for the field that has the keyboard, so the button leaves it there. -->
      <button
        iconButton="Menu"
        icon="tablerMenu2"
        iconSize=""
        class="menu-button"
        (mousedown)="$event.preventDefault()"
        (click)="openMainMenu()"
      ></button>
      @if (isFloating()) {
        <div class="sidebar-veil" (click)="closeFloating()"></div>
      }
      <aside #sidebar class="sidebar" aria-label="Places" [class.open]="sidenavOpen()" [class.floating]="!isDesktop()">
        <div class="sidebar-top" orvikDragWindow></div>
        <app-sidebar />
      </aside>
      <div class="content" [inert]="isFloating()">
        <header><vex-toolbar /></header>
        <main class="screen" data-keeps-place #screen><router-outlet /></main>
      </div>
      <footer [inert]="isFloating()"><app-statusbar /></footer>
    </div>
  `,
})
export class LayoutComponent {
  private readonly layoutService = inject(LayoutService);
  private readonly screen = viewChild.required<ElementRef<HTMLElement>>('screen');
  private readonly sidebar = viewChild.required<ElementRef<HTMLElement>>('sidebar');

  protected readonly isDesktop = toSignal(this.layoutService.isDesktop$, { initialValue: true });
  private readonly consoleOpen = toSignal(this.layoutService.statusbarCollapsedOpen$);
  private readonly terminalHeight = toSignal(this.layoutService.terminalHeight$);
  protected readonly sidenavOpen = signal(false);

  constructor() {
    const splash = inject(SplashScreenService);
    afterNextRender(() => splash.hide());
    // Docked in a wide window, floating and closed in a narrow one.
    effect(() => this.sidenavOpen.set(this.isDesktop()));
    this.layoutService.sidenavOpen$.pipe(takeUntilDestroyed()).subscribe((open) => this.sidenavOpen.set(open));
    inject(Router)
      .events.pipe(takeUntilDestroyed())
      .subscribe((event) => {
        if (event instanceof NavigationEnd) this.closeFloating();
        if (event instanceof Scroll) this.scroll(event);
      });
    // Another folder shows on the same screen.
    inject(DiskNavigationService)
      .onNavigateDir$.pipe(takeUntilDestroyed())
      .subscribe(() => this.closeFloating());
    this.takeKeyboardAlong();
  }

  /** The keyboard goes to the side navigation while that covers the rest, and back to where it was. */
  private takeKeyboardAlong(): void {
    const injector = inject(Injector);
    let place: KeyboardPlace = [];
    effect(() => {
      const isFloating = this.isFloating();
      if (isFloating) place = keyboardPlace();
      afterNextRender(
        () => {
          const sidebar = this.sidebar().nativeElement;
          if (isFloating) return sidebar.querySelector('button')?.focus();
          // What is hidden loses the keyboard only a moment later.
          sidebar.querySelector<HTMLElement>(':focus')?.blur();
          returnToPlace(place);
        },
        { injector },
      );
    });
  }

  protected isFloating(): boolean {
    return this.sidenavOpen() && !this.isDesktop();
  }

  protected statusbarHeight(): string {
    return this.consoleOpen() ? `${this.terminalHeight()}px` : 'var(--height-head)';
  }

  protected closeFloating(): void {
    if (!this.isDesktop()) this.sidenavOpen.set(false);
  }

  protected openMainMenu(): void {
    host().tell('show-app-menu');
  }

  private scroll({ position, anchor }: Scroll): void {
    const screen = this.screen().nativeElement;
    if (position) screen.scrollTo(...position);
    else if (!anchor) screen.scrollTo(0, 0);
    else if (!scrollToAnchor(screen, anchor)) setTimeout(() => scrollToAnchor(screen, anchor), anchorDelay);
  }
}

function scrollToAnchor(screen: HTMLElement, anchor: string): boolean {
  const target = document.getElementById(anchor);
  if (!target) return false;
  screen.scrollTo({ top: target.offsetTop, left: target.offsetLeft, behavior: 'smooth' });
  return true;
}

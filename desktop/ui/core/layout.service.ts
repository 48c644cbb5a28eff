import { Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';

const CONSOLE_OPEN_KEY = 'terminal.expanded';
const CONSOLE_HEIGHT_KEY = 'terminal.height';
const CONSOLE_HEIGHT = 240;
const CONSOLE_MIN_HEIGHT = 100;

function storedHeight(): number {
  const height = Number.parseInt(localStorage.getItem(CONSOLE_HEIGHT_KEY) ?? '', 10);
  return height >= CONSOLE_MIN_HEIGHT ? height : CONSOLE_HEIGHT;
}

/** Which parts of the frame are open, and how tall the developer console is. */
@Injectable({ providedIn: 'root' })
export class LayoutService {
  private readonly desktop = new BehaviorSubject(true);
  private readonly open = new BehaviorSubject(false);
  private readonly collapsed = new BehaviorSubject(false);
  private readonly collapsedOpen = new BehaviorSubject(false);
  private readonly consoleOpen = new BehaviorSubject(
    ['true', '1'].includes(localStorage.getItem(CONSOLE_OPEN_KEY) ?? ''),
  );
  private readonly consoleHeight = new BehaviorSubject(storedHeight());

  /** Whether the window is wide enough for side navigation and content side by side. */
  readonly isDesktop$: Observable<boolean> = this.desktop;
  readonly sidenavOpen$: Observable<boolean> = this.open;
  readonly sidenavCollapsed$: Observable<boolean> = this.collapsed;
  readonly sidenavCollapsedOpen$: Observable<boolean> = this.collapsedOpen;
  readonly statusbarCollapsedOpen$: Observable<boolean> = this.consoleOpen;
  readonly terminalHeight$: Observable<number> = this.consoleHeight;

  constructor() {
    const wide = matchMedia('(min-width: 1000px)');
    this.desktop.next(wide.matches);
    wide.addEventListener('change', ({ matches }) => this.desktop.next(matches));
  }

  get terminalHeight(): number {
    return this.consoleHeight.value;
  }

  openSidenav(): void {
    this.open.next(true);
  }
  closeSidenav(): void {
    this.open.next(false);
  }

  collapseSidenav(): void {
    this.collapsed.next(true);
  }
  expandSidenav(): void {
    this.collapsed.next(false);
  }

  collapseOpenSidenav(): void {
    this.collapsedOpen.next(true);
  }
  collapseCloseSidenav(): void {
    this.collapsedOpen.next(false);
  }

  toggleStatusbar(): void {
    const open = !this.consoleOpen.value;
    localStorage.setItem(CONSOLE_OPEN_KEY, String(open));
    this.consoleOpen.next(open);
  }

  setTerminalHeight(height: number): void {
    localStorage.setItem(CONSOLE_HEIGHT_KEY, String(height));
    this.consoleHeight.next(height);
  }
}

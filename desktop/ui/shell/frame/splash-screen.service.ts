import { Injectable, inject } from '@angular/core';
import { NavigationEnd, NavigationStart, Router } from '@angular/router';
import { saveFile } from '../../core/index.ts';
import { lastScreenFile, PRESSED, thisBuild, type LastScreen } from './last-screen.ts';

const firstScreen = '/';
/** By then the lists of the first screen are complete. */
const settlingTime = 2000;

/** Takes the splash away once the first screen stands, and keeps how that looks for the next start. */
@Injectable({ providedIn: 'root' })
export class SplashScreenService {
  private readonly router = inject(Router);
  private readonly splash = document.body.querySelector<HTMLElement>('#vex-splash-screen');
  private kept = '';

  constructor() {
    if (!this.splash) return;
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationStart) this.keep();
      if (!(event instanceof NavigationEnd)) return;
      // The last first screen stays until the frame of this one is drawn; any other screen has none like it.
      if (event.urlAfterRedirects !== firstScreen || !this.lastFrame()) this.hide();
      setTimeout(() => this.keep(), settlingTime);
    });
  }

  hide(): void {
    if (!this.splash || this.splash.style.display === 'none') return;
    this.splash.style.display = 'none';
    const pressed = this.splash.querySelector(`[${PRESSED}]`);
    const last = this.lastFrame();
    this.splash.replaceChildren();
    const frame = thisFrame();
    if (pressed && last && frame) counterpart(pressed, last, frame)?.click();
  }

  private lastFrame(): Element | null | undefined {
    return this.splash?.querySelector('vex-layout');
  }

  /** Keeps the first screen as it is now, if that is what the window shows. */
  private keep(): void {
    const frame = this.router.url === firstScreen && thisFrame();
    if (!frame) return;
    const styles = Array.from(document.head.querySelectorAll('style'), (style) => style.textContent).join('\n');
    // For a moment both will be in one document, where each name stands once.
    const content = frame.outerHTML.replaceAll(/ id="[^"]*"/g, '');
    const text = JSON.stringify({ build: thisBuild(), styles, content } satisfies LastScreen);
    if (text === this.kept) return;
    this.kept = text;
    saveFile(lastScreenFile(), text).catch((error: unknown) =>
      console.warn("The first screen couldn't be saved.", error),
    );
  }
}

/** That of the program, not what the splash shows of the last one. */
const thisFrame = (): Element | null => document.querySelector('orvik-root vex-layout');

/** What an element says, also when it shows an icon alone. */
const saidBy = (element: Element): string => `${element.ariaLabel} ${element.textContent}`;

/** What stands in one frame where an element stands in another, if it says the same. */
function counterpart(element: Element, from: Element, to: Element): HTMLElement | undefined {
  const way: number[] = [];
  for (let at = element; at !== from; at = at.parentElement!) way.unshift([...at.parentElement!.children].indexOf(at));
  const found = way.reduce<Element | undefined>((at, place) => at?.children[place], to);
  return found && saidBy(found) === saidBy(element) ? (found as HTMLElement) : undefined;
}

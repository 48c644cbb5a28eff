import { inject, Injectable } from '@angular/core';
import { NavigationStart, NavigationCancel, NavigationEnd, NavigationError, Router } from '@angular/router';
import { CrashReportClient } from '../../telemetry/index.ts';

/** "settings" for "/settings?a=b": where people work is nobody's business. */
const screenName = (url: string): string => /^\/([\w-]*)/.exec(url)?.[1] || 'dashboard';

/** Measures how long each screen takes to appear. The client sends it on if the user shares that. */
@Injectable({ providedIn: 'root' })
export class ScreenTimes {
  private readonly crashReports = inject(CrashReportClient);
  private end: (() => void) | undefined;

  constructor() {
    inject(Router).events.subscribe((event) => {
      if (event instanceof NavigationStart) this.begin(event.url);
      // The next frame is the first that shows the screen.
      if (event instanceof NavigationEnd) requestAnimationFrame(() => this.finish());
      if (event instanceof NavigationCancel || event instanceof NavigationError) this.finish();
    });
  }

  private begin(url: string): void {
    this.finish();
    this.end = this.crashReports.startSpan(screenName(url));
  }

  private finish(): void {
    this.end?.();
    this.end = undefined;
  }
}

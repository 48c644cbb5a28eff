import { Injectable, inject } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { filter, take } from 'rxjs';

/** Takes the splash away once the first screen stands. */
@Injectable({ providedIn: 'root' })
export class SplashScreenService {
  private readonly splash = document.body.querySelector<HTMLElement>('#vex-splash-screen');

  constructor() {
    if (!this.splash) return;
    inject(Router)
      .events.pipe(
        filter((event) => event instanceof NavigationEnd),
        take(1),
      )
      .subscribe(() => this.hide());
  }

  hide(): void {
    if (this.splash) this.splash.style.display = 'none';
  }
}

import { Component } from '@angular/core';
import { RouterOutlet } from '@angular/router';

/** The frame around every screen but the welcome and the error screen. */
@Component({
  selector: 'vex-layout',
  imports: [RouterOutlet],
  template: `<main class="screen"><router-outlet /></main>`,
})
export class LayoutComponent {}

import { Component } from '@angular/core';

/** Stands in for a screen that isn't there yet. */
@Component({ selector: 'orvik-empty-page', template: `<p class="empty">This screen is on its way.</p>` })
export class EmptyPageComponent {}

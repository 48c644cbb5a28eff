import { Component } from '@angular/core';

@Component({ selector: 'changeview', template: `<p class="empty">This screen is on its way.</p>` })
export class ChangeViewComponent {}

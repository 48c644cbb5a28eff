import { Component, input } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerAlertTriangle } from '@ng-icons/tabler-icons';

/** What stands in a viewer until its file shows, or instead of it. */
export interface ViewerNews {
  text: string;
  /** Present when it won't show. */
  reason?: string;
}

@Component({
  selector: 'viewer-news',
  imports: [NgIcon],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerAlertTriangle })],
  template: `
    <p [attr.role]="news().reason ? 'alert' : 'status'">
      <ng-icon
        [class]="news().reason ? 'icon' : 'icon spinner'"
        [name]="news().reason ? 'tablerAlertTriangle' : 'phosphorCircleNotch'"
      />
      {{ news().text }}
      <small>{{ news().reason }}</small>
    </p>
  `,
  styles: `
    :host {
      place-self: center;
      pointer-events: none;
    }
    p {
      display: grid;
      gap: var(--space);
      justify-items: center;
      max-width: 44ch;
      padding: var(--space-group);
      border-radius: var(--round);
      background: rgb(from var(--far, var(--ground)) r g b / 80%);
      text-align: center;
      overflow-wrap: anywhere;
    }
    small {
      color: var(--text-quiet);
      font-size: inherit;
    }
  `,
})
export class ViewerNewsComponent {
  readonly news = input.required<ViewerNews>();
}

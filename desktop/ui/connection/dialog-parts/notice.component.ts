import { Component, inject, input } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerCopy, tablerExclamationCircle } from '@ng-icons/tabler-icons';
import { consume, IconButtonComponent, NamedTooltipDirective, SystemService } from '../../core/index.ts';

/** What a dialog has to say before anything else; red when something went wrong. */
@Component({
  selector: 'orvik-notice',
  imports: [IconButtonComponent, NamedTooltipDirective, NgIcon],
  viewProviders: [provideIcons({ tablerCopy, tablerExclamationCircle })],
  host: { '[attr.role]': 'isError() ? "alert" : "status"', '[class.error]': 'isError()' },
  template: `
    <ng-icon class="icon" name="tablerExclamationCircle" />
    <p><ng-content /></p>
    @if (copyName()) {
      <button
        iconButton="Copy to Clipboard"
        icon="tablerCopy"
        [attr.id]="copyId() || null"
        [tooltipName]="copyName()"
        (click)="onCopyToClipboard($event)"
      ></button>
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--space);
      align-items: flex-start;
      padding: var(--space) var(--space-wide);
      border-radius: var(--round-card);
      background: var(--blue-deep);
    }
    .icon {
      margin-top: 1px;
      color: var(--blue);
    }
    :host(.error) {
      background: var(--red-deep);
    }
    :host(.error) > .icon {
      color: var(--red);
    }
    p {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
      user-select: text;
    }
    button {
      margin: -3px;
    }
  `,
})
export class NoticeComponent {
  private readonly systemService = inject(SystemService);

  readonly isError = input(false);
  /** The text that people can take along. */
  readonly copyText = input('');
  /** Name of the copy button's tooltip; without it there is no such button. */
  readonly copyName = input('');
  readonly copyId = input('');

  protected onCopyToClipboard(event: Event): void {
    consume(event);
    void this.systemService.copyTextToClipboard(event.currentTarget as HTMLElement, this.copyName(), this.copyText());
  }
}

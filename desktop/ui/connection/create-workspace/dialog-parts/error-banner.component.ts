import { Component, computed, inject, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerCopy, tablerExclamationCircle } from '@ng-icons/tabler-icons';
import { NamedTooltipDirective, OutsideLinks, SystemService } from '../../../core/index.ts';

export interface DialogProblem {
  message: string;
  /** The documentation says which names are allowed. */
  isAboutNames?: boolean;
}

/** Says what keeps a workspace from being created. Each new problem shakes, also when it says the same again. */
@Component({
  selector: 'orvik-error-banner',
  imports: [MatTooltip, NamedTooltipDirective, NgIcon],
  viewProviders: [provideIcons({ tablerCopy, tablerExclamationCircle })],
  template: `
    @for (shown of problems(); track shown) {
      <div class="notice error custom-animate-wiggle" role="alert">
        <ng-icon class="icon" name="tablerExclamationCircle" />
        <p>
          {{ shown.message }}
          @if (shown.isAboutNames) {
            See <button type="button" class="link" (click)="openSyntaxDoc()">documentation</button> for more details.
          }
        </p>
        <button
          #copy
          type="button"
          class="button icon-only transparent"
          aria-label="Copy to Clipboard"
          matTooltip="Copy to Clipboard"
          tooltipName="create-workspace-copy-error-message"
          (click)="copyMessage(copy, shown.message)"
        >
          <ng-icon class="icon small" name="tablerCopy" />
        </button>
      </div>
    }
  `,
  styleUrl: './notice.css',
})
export class ErrorBannerComponent {
  private readonly links = inject(OutsideLinks);
  private readonly systemService = inject(SystemService);

  readonly problem = input.required<DialogProblem | undefined>();
  /** As a list, since a new entry of a list is drawn anew. */
  protected readonly problems = computed(() => [this.problem()].filter((problem) => problem !== undefined));

  protected openSyntaxDoc(): void {
    this.links.openNameSyntax();
  }

  protected copyMessage(button: HTMLElement, message: string): void {
    void this.systemService.copyTextToClipboard(button, 'create-workspace-copy-error-message', message);
  }
}

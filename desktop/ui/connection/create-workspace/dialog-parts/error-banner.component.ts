import { afterRenderEffect, Component, ElementRef, inject, input, viewChild } from '@angular/core';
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
    @if (problem(); as shown) {
      <div #banner class="notice error" role="alert">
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
  private readonly banner = viewChild<ElementRef<HTMLElement>>('banner');

  constructor() {
    afterRenderEffect(() => {
      this.problem();
      const banner = this.banner()?.nativeElement;
      banner?.classList.remove('custom-animate-wiggle');
      // An animation only starts again when the page was laid out without it.
      if (banner?.offsetWidth !== undefined) banner.classList.add('custom-animate-wiggle');
    });
  }

  protected openSyntaxDoc(): void {
    this.links.openNameSyntax();
  }

  protected copyMessage(button: HTMLElement, message: string): void {
    void this.systemService.copyTextToClipboard(button, 'create-workspace-copy-error-message', message);
  }
}

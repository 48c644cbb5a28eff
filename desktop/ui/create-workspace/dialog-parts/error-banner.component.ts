import { afterRenderEffect, Component, ElementRef, inject, input, viewChild } from '@angular/core';
import { OutsideLinks, OutsidePageDirective } from '../../core/index.ts';
import { NoticeComponent } from '../../connection/index.ts';

export interface DialogProblem {
  message: string;
  /** The documentation says which names are allowed. */
  isAboutNames?: boolean;
}

/** Says what keeps a workspace from being created. Each new problem shakes, also when it says the same again. */
@Component({
  selector: 'orvik-error-banner',
  imports: [NoticeComponent, OutsidePageDirective],
  template: `
    @if (problem(); as shown) {
      <orvik-notice #banner [isError]="true" [copyText]="shown.message" copyName="create-workspace-copy-error-message">
        {{ shown.message }}
        @if (shown.isAboutNames) {
          See
          <button type="button" class="link" outsidePage="nameSyntax" (click)="openSyntaxDoc()">documentation</button>
          for more details.
        }
      </orvik-notice>
    }
  `,
  styles: `
    :host {
      display: contents;
    }
    .link {
      font-size: inherit;
    }
  `,
})
export class ErrorBannerComponent {
  private readonly links = inject(OutsideLinks);

  readonly problem = input.required<DialogProblem | undefined>();
  private readonly banner = viewChild('banner', { read: ElementRef<HTMLElement> });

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
}

import { CdkTrapFocus } from '@angular/cdk/a11y';
import { NgComponentOutlet, NgTemplateOutlet } from '@angular/common';
import { Component, TemplateRef, inject, type Type } from '@angular/core';
import { PopoverRef } from './popover-ref.ts';

/** The panel of a popover, with whatever its caller wants shown. */
@Component({
  selector: 'orvik-popover-host',
  imports: [CdkTrapFocus, NgComponentOutlet, NgTemplateOutlet],
  template: `<div class="popover" cdkTrapFocus cdkTrapFocusAutoCapture>
    @switch (renderMethod) {
      @case ('text') {
        <div class="text" [innerHTML]="ref.content"></div>
      }
      @case ('template') {
        <ng-container *ngTemplateOutlet="template; context: { close: ref.close.bind(ref) }" />
      }
      @default {
        <ng-container *ngComponentOutlet="component" />
      }
    }
  </div>`,
  styles: `
    .popover {
      overflow: hidden;
      border-radius: var(--round-card);
      background: var(--raised);
      box-shadow: var(--shadow-menu);
      animation: open var(--fade) ease-out;
    }
    .text {
      padding: var(--space) var(--space-wide);
    }
    @keyframes open {
      from {
        opacity: 0;
        transform: scale(0.96);
      }
    }
  `,
})
export class PopoverHostComponent {
  protected readonly ref = inject(PopoverRef);
  protected readonly renderMethod: 'text' | 'template' | 'component' =
    typeof this.ref.content === 'string' ? 'text' : this.ref.content instanceof TemplateRef ? 'template' : 'component';
  protected readonly template = this.ref.content as TemplateRef<unknown>;
  protected readonly component = this.ref.content as Type<unknown>;
}

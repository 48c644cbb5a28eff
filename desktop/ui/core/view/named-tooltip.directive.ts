import { DestroyRef, Directive, effect, inject, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';

const tooltips = new Map<string, MatTooltip>();

/** Gives a tooltip a name by which others can make it speak. */
@Directive({ selector: '[tooltipName]' })
export class NamedTooltipDirective {
  readonly tooltipName = input.required<string>();
  private readonly tooltip = inject(MatTooltip);

  constructor() {
    effect(() => void tooltips.set(this.tooltipName(), this.tooltip));
    inject(DestroyRef).onDestroy(() => {
      if (tooltips.get(this.tooltipName()) === this.tooltip) tooltips.delete(this.tooltipName());
    });
  }
}

export function tooltipNamed(name: string): MatTooltip | undefined {
  return tooltips.get(name);
}

const FLASH_MS = 1500;
/** Longer than the tooltip takes to fade. */
const FADE_MS = 300;
const usualMessages = new WeakMap<MatTooltip, string>();

/** Shows a tooltip at once with a text of the moment; afterwards it says again what it said before. */
export function flashTooltip(tooltip: MatTooltip, text: string): void {
  if (!usualMessages.has(tooltip)) usualMessages.set(tooltip, tooltip.message);
  tooltip.message = text;
  tooltip.show(0);
  setTimeout(() => tooltip.hide(0), FLASH_MS);
  setTimeout(() => {
    tooltip.message = usualMessages.get(tooltip) ?? tooltip.message;
    usualMessages.delete(tooltip);
  }, FLASH_MS + FADE_MS);
}

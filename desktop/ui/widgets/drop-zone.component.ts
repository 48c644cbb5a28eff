import { Component, computed, input } from '@angular/core';
import { NgIcon } from '@ng-icons/core';
import { featherArrowDown } from '@ng-icons/feather-icons';

/** Lays a hint over its content while a drag may end there. The pointer passes through it to the content. */
@Component({
  selector: 'orvik-drop-zone',
  imports: [NgIcon],
  host: { class: 'drop-zone-host' },
  template: `
    <ng-content />
    @if (active()) {
      <div
        class="drop-hint {{ accent() }}"
        animate.leave="fading"
        [class.hovered]="hovered()"
        [style.border-radius.px]="radius()"
        [style.--frame-radius.px]="frameRadius()"
      >
        <ng-icon class="icon small" [svg]="arrow" size="14px" aria-hidden="true" />
        <span>{{ label() }}</span>
      </div>
    }
  `,
  styles: `
    :host {
      position: relative;
      display: block;
    }
  `,
})
export class DropZoneComponent {
  readonly active = input(false);
  readonly hovered = input(false);
  readonly label = input('Drop here');
  /** Corners of the content, in pixels. */
  readonly radius = input(0);
  readonly accent = input<'lightblue' | 'amber'>('lightblue');

  protected readonly arrow = featherArrowDown;
  /** The frame stands 4 px inside the hint. */
  protected readonly frameRadius = computed(() => (this.radius() > 4 ? this.radius() - 4 : this.radius()));
}

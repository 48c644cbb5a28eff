import { Component, input, signal } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerChevronRight, tablerInfoCircle } from '@ng-icons/tabler-icons';
import { IconButtonComponent } from '../../core/index.ts';

/** A section of the timeline: a head that opens and closes it, and the cards that it holds. */
@Component({
  selector: 'timeline-section',
  imports: [IconButtonComponent, NgIcon],
  viewProviders: [provideIcons({ tablerChevronRight, tablerInfoCircle })],
  template: `
    <div class="section-head">
      <button
        [id]="'id-orvik-timeline-clickable-' + name() + '-section-toggle'"
        [attr.aria-expanded]="expanded()"
        (click)="expanded.set(!expanded())"
      >
        <ng-icon class="icon small chevron" name="tablerChevronRight" />
        <i class="dot" [style.color]="color()"></i>
        <span [id]="'id-orvik-timeline-text-' + name() + '-section-label'">{{ label() }}</span>
      </button>
      <button
        [iconButton]="'About ' + label().toLowerCase()"
        icon="tablerInfoCircle"
        [hint]="info()"
        [id]="'id-orvik-timeline-clickable-' + name() + '-info-icon'"
        matTooltipPosition="right"
      ></button>
    </div>
    <div class="cards" [hidden]="!expanded()"><ng-content /></div>
  `,
  styleUrl: './timeline-section.component.css',
})
export class TimelineSectionComponent {
  /** Stands in the ids of its elements. */
  readonly name = input.required<string>();
  readonly label = input.required<string>();
  readonly info = input.required<string>();
  /** Of the dot before the label. */
  readonly color = input.required<string>();
  protected readonly expanded = signal(true);
}

import { Component, computed, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { formatReviewStateLabel, getReviewDotClass } from './review-state.ts';

/** The number of a review, and how it stands. */
@Component({
  selector: 'review-pill',
  imports: [MatTooltip],
  template: `
    <span class="review" [matTooltip]="tooltip()" [matTooltipShowDelay]="600">
      @if (showsState()) {
        <i class="dot" role="img" [class]="dot()" [attr.aria-label]="name()"></i>
      }
      review&#64;{{ reviewId() }}
    </span>
  `,
  styles: `
    .review {
      display: inline-flex;
      gap: var(--space-icon);
      align-items: center;
      padding: 0 var(--space);
      border-radius: var(--round-full);
      background: var(--line);
      font-size: var(--type-small);
      line-height: var(--line-body);
      white-space: nowrap;
    }
    /* The dots differ in shape as well: open ring, half, barred, small, full. */
    .ovk-review-dot-needs-review {
      border: 2px solid;
      background: none;
      color: var(--review-waiting);
    }
    .ovk-review-dot-needs-revision {
      border: 1px solid;
      background: linear-gradient(90deg, currentcolor 50%, transparent 50%);
      color: var(--review-revision);
    }
    .ovk-review-dot-rejected {
      background: linear-gradient(currentcolor 3px, transparent 3px 5px, currentcolor 5px);
      color: var(--review-rejected);
    }
    .ovk-review-dot-archived {
      color: var(--review-archived);
      scale: 0.75;
    }
    .ovk-review-dot-approved {
      color: var(--review-approved);
    }
  `,
})
export class ReviewPillComponent {
  readonly reviewId = input.required<number>();
  /** As the server names it. */
  readonly stateLabel = input('');
  readonly showsState = input(false);
  protected readonly dot = computed(() => getReviewDotClass(this.stateLabel()));
  protected readonly name = computed(() => formatReviewStateLabel(this.stateLabel()));
  protected readonly tooltip = computed(() => {
    const state = this.showsState() && this.name() ? ` · ${this.name()}` : '';
    return `XQ Code Review @${this.reviewId()}${state}`;
  });
}

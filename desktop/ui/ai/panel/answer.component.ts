import { Component, DestroyRef, effect, ElementRef, inject, input, untracked, ViewEncapsulation } from '@angular/core';
import { renderAnswer, showHtml } from './markdown.ts';

/** While text arrives, drawing takes at most a fifth of the time. */
const RESTS = 4;
const SHORTEST_REST_MS = 16;

/** What a model has written, drawn anew while it grows. */
@Component({
  selector: 'orvik-answer',
  template: '',
  host: { class: 'rendered', '[class.arriving]': 'arriving()' },
  styleUrl: './answer.component.css',
  // The answer is drawn from its own HTML, which no scoped style would reach.
  encapsulation: ViewEncapsulation.None,
})
export class AnswerComponent {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly text = input.required<string>();
  readonly arriving = input(false);
  private due: ReturnType<typeof setTimeout> | undefined;
  private rest = 0;

  constructor() {
    effect(() => {
      this.text();
      if (!this.arriving()) untracked(() => this.draw());
      else this.due ??= setTimeout(() => this.draw(), Math.max(SHORTEST_REST_MS, this.rest));
    });
    inject(DestroyRef).onDestroy(() => clearTimeout(this.due));
  }

  private draw(): void {
    clearTimeout(this.due);
    this.due = undefined;
    const begin = performance.now();
    showHtml(this.element, renderAnswer(this.text()));
    this.rest = RESTS * (performance.now() - begin);
  }
}

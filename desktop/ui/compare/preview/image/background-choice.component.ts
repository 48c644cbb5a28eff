import { Component, model } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { OneStopDirective } from '../../../widgets/index.ts';
import { type Swatch, swatches } from './image-display.ts';

/** The colours that can lie behind a picture. */
@Component({
  selector: 'background-choice',
  imports: [MatTooltip, OneStopDirective],
  template: `
    <div class="preview-part-head"><h3>Background</h3></div>
    <div class="choices" role="group" orvikOneStop="[aria-pressed=true]" aria-label="Background">
      @for (swatch of swatches; track swatch.name) {
        <button
          [class.checkerboard]="!swatch.color"
          [style.background]="swatch.color"
          [attr.aria-label]="swatch.name"
          [attr.aria-pressed]="swatch === chosen()"
          [matTooltip]="swatch.name"
          (click)="chosen.set(swatch)"
        ></button>
      }
    </div>
  `,
  styleUrls: ['../preview-parts.css', '../checkerboard.css'],
  styles: `
    .choices > button {
      --square: 8px;
      width: 16px;
      height: 16px;
    }
  `,
})
export class BackgroundChoiceComponent {
  protected readonly swatches = swatches;
  readonly chosen = model.required<Swatch | null>();
}

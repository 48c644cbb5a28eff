import { afterNextRender, Component, ElementRef, inject } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { DialogFrameComponent } from '../view/dialog-frame.component.ts';
import type { GuideSection } from './own-texts.ts';

/** How to work with the program, in a few paragraphs. It opens at the section that somebody asked for. */
@Component({
  selector: 'orvik-guide-dialog',
  imports: [DialogFrameComponent],
  templateUrl: './guide-dialog.component.html',
  styles: `
    article {
      display: grid;
      gap: var(--space);
      user-select: text;
    }
    h3 {
      margin: var(--space-group) 0 0;
      color: var(--text-strong);
      font-size: var(--type-body);
      font-weight: var(--weight-heading);
    }
    h3:first-child {
      margin-top: 0;
    }
    p {
      margin: 0;
    }
  `,
})
export class GuideDialogComponent {
  protected readonly dialogRef = inject(MatDialogRef);

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const section = inject<GuideSection>(MAT_DIALOG_DATA);
    afterNextRender(() => element.querySelector(`#guide-${section}`)?.scrollIntoView?.());
  }
}

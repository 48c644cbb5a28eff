import { Directive, effect, ElementRef, inject, input } from '@angular/core';
import { withSigns } from '../core/index.ts';
import { cutMiddle, fitsLines, inOneLine, lettersOf, runsBothWays, TAIL } from './cut-middle.ts';

let ruler: CanvasRenderingContext2D | null | undefined;

function widthOf(text: string): number {
  if (ruler === undefined) {
    ruler = document.createElement('canvas').getContext('2d') ?? null;
    const { fontWeight, fontSize, fontFamily } = getComputedStyle(document.body);
    if (ruler) ruler.font = `${fontWeight} ${fontSize} ${fontFamily}`;
  }
  return ruler?.measureText(text).width ?? 0;
}

function part(className: string, text: string): HTMLElement {
  const element = document.createElement('span');
  element.className = className;
  element.textContent = text;
  element.ariaHidden = className === 'unseen' ? null : 'true';
  return element;
}

/**
 * Shows a file's name so that its end stays in sight, which tells the files of one series apart: a long name gives up
 * its middle. Those who hear it hear all of it. A name with letters that run to the left stays whole.
 */
@Directive({ selector: '[fileName]' })
export class FileNameDirective {
  readonly fileName = input.required<string>();
  /** Below a picture the name takes up to two lines of this width; else it has one line, as long as there is room. */
  readonly tileWidth = input<number>();
  readonly tileLines = input(2);

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    effect(() => element.replaceChildren(...this.partsOf(inOneLine(withSigns(this.fileName())))));
  }

  private partsOf(name: string): (Node | string)[] {
    if (runsBothWays(name)) return [name];
    const [width, lines] = [this.tileWidth(), this.tileLines()];
    if (width === undefined) {
      if (name.length <= 2 * TAIL) return [name];
      const letters = lettersOf(name);
      const [start, end] = [letters.slice(0, -TAIL).join(''), letters.slice(-TAIL).join('')];
      return [part('cut', start), part('name-end', end), part('unseen', name)];
    }
    const ends = cutMiddle(name, (text) => fitsLines(text, lines, width, widthOf));
    // No line may break after the dots.
    return ends ? [part('', ends.join('…\u2060')), part('unseen', name)] : [name];
  }
}

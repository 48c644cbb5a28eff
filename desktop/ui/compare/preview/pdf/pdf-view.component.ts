/*
 * Shows the pages of a PDF and lets a person scroll and zoom. An effect opens the file at first
 * and whenever changed grows; the result lands in the pdf signal, an error in failure. Keys and
 * wheel both end in zoomTo, which keeps the zoom signal and the CSS property --zoom equal. The
 * reader's worker lives as long as the component.
 */
import {
  Component,
  DestroyRef,
  type ElementRef,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { provideIcons } from '@ng-icons/core';
import { phosphorMinus, phosphorPlus } from '@ng-icons/phosphor-icons/regular';
import { IconButtonComponent } from '../../../core/index.ts';
import { TakesFocusDirective } from '../takes-focus.directive.ts';
import type { OpenedPdf } from './pdf-messages.ts';
import { PdfPageComponent } from './pdf-page.component.ts';
import { PdfFailure, PdfReader } from './pdf-reader.ts';

const [SMALLEST, LARGEST, STEP] = [0.25, 8, 1.25];

/**
 * Shows the pages of a PDF as pictures. Such a file may bring scripts, forms and links to anywhere; none of them is
 * looked at here.
 */
@Component({
  selector: 'pdf-view',
  imports: [IconButtonComponent, MatTooltip, PdfPageComponent, TakesFocusDirective],
  viewProviders: [provideIcons({ phosphorMinus, phosphorPlus })],
  templateUrl: './pdf-view.component.html',
  styleUrl: './pdf-view.component.css',
})
export class PdfViewComponent {
  readonly path = input.required<string>();
  /** Grows when the file has been saved anew. */
  readonly changed = input(0);
  readonly name = input.required<string>();

  protected readonly reader = new PdfReader();
  protected readonly pdf = signal<OpenedPdf | null>(null);
  protected readonly failure = signal<PdfFailure | null>(null);
  protected readonly currentPage = signal(1);
  protected readonly zoom = signal(1);
  protected readonly STEP = STEP;
  protected readonly password = signal('');
  private readonly area = viewChild<ElementRef<HTMLElement>>('area');

  constructor() {
    effect(() => {
      this.changed();
      // Untracked, since open reads the password: as a dependency, a new one passed to open would
      // run the effect and open the file a second time.
      untracked(() => void this.open(this.password()));
    });
    inject(DestroyRef).onDestroy(() => this.reader.close());
  }

  /** What shows already stays when the file can't be opened again. */
  protected async open(password: string): Promise<void> {
    try {
      this.password.set(password);
      this.pdf.set(await this.reader.open(this.path(), password));
    } catch (error) {
      this.failure.set(error as PdfFailure);
    }
  }

  protected onScroll(): void {
    const area = this.area()!.nativeElement;
    const middle = area.scrollTop + area.clientHeight / 2;
    const pages = [...area.querySelectorAll('pdf-page')] as HTMLElement[];
    // The last page that starts at or above the middle counts. With pages at 0, 800 and 1600 and
    // the middle at 850, that is index 1, so page 2.
    this.currentPage.set(pages.findLastIndex(({ offsetTop }) => offsetTop <= middle) + 1);
  }

  /** Makes the pages larger or smaller around the middle of what is seen. */
  protected zoomTo(wanted: number): void {
    const zoom = Math.min(LARGEST, Math.max(SMALLEST, wanted));
    const area = this.area()!.nativeElement;
    // Shares of the whole survive the change of size. With 600 visible of 1200 and scrollTop 300,
    // y is 0.5; once the height is 2400, scrollTop becomes 1200 - 300 = 900. So the shares must be
    // taken before --zoom is set, and the sizes read again after it.
    const x = (area.scrollLeft + area.clientWidth / 2) / area.scrollWidth;
    const y = (area.scrollTop + area.clientHeight / 2) / area.scrollHeight;
    this.zoom.set(zoom);
    area.style.setProperty('--zoom', String(zoom));
    area.scrollTo(x * area.scrollWidth - area.clientWidth / 2, y * area.scrollHeight - area.clientHeight / 2);
  }

  protected onKey(event: KeyboardEvent): void {
    const zoom = { '+': this.zoom() * STEP, '-': this.zoom() / STEP, '0': 1 }[event.key];
    if (!zoom) return;
    event.preventDefault();
    this.zoomTo(zoom);
  }

  protected onWheel(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    // Scrolling down divides by STEP, up multiplies, however far the wheel went.
    this.zoomTo(this.zoom() * STEP ** -Math.sign(event.deltaY));
  }
}

import { InputModalityDetector } from '@angular/cdk/a11y';
import { ApplicationRef, createComponent, EnvironmentInjector, inject, Injectable } from '@angular/core';
import { cleanMenuTemplate, type MenuTemplateItem } from './menu-template.ts';
import { PopupMenuComponent } from './popup-menu.component.ts';

interface Point {
  clientX: number;
  clientY: number;
}

/** Keys and screen readers click on a button too, but at no place. */
const isClickWithoutPointer = (at: Point): at is MouseEvent =>
  at instanceof MouseEvent && at.type === 'click' && at.detail === 0;

function below(element: Element): Point {
  const { left, bottom } = element.getBoundingClientRect();
  return { clientX: left, clientY: bottom };
}

/** The window's pop-up menu. */
@Injectable({ providedIn: 'root' })
export class PopupMenuService {
  private readonly app = inject(ApplicationRef);
  private readonly injector = inject(EnvironmentInjector);
  private readonly modality = inject(InputModalityDetector);
  private component: PopupMenuComponent | undefined;
  private pointer: Point = { clientX: 0, clientY: 0 };

  constructor() {
    document.addEventListener('mousedown', (event) => (this.pointer = event), true);
  }

  /** Opens a menu, in place of an open one. An empty template opens nothing. */
  open(template: MenuTemplateItem[], at: Point = this.placeOfUser()): void {
    const items = cleanMenuTemplate(template);
    const { clientX, clientY } = isClickWithoutPointer(at) ? below(at.target as Element) : at;
    if (items.length) this.menu().open(items, clientX, clientY);
  }

  close(): void {
    this.component?.close();
  }

  /** Where the pointer was pressed, or below what has the focus for whoever came by keyboard. */
  private placeOfUser(): Point {
    if (this.modality.mostRecentModality !== 'keyboard') return this.pointer;
    return below(document.activeElement!);
  }

  private menu(): PopupMenuComponent {
    if (!this.component) {
      const { instance, hostView, location, changeDetectorRef } = createComponent(PopupMenuComponent, {
        environmentInjector: this.injector,
      });
      this.app.attachView(hostView);
      document.body.append(location.nativeElement as HTMLElement);
      changeDetectorRef.detectChanges();
      this.component = instance;
    }
    return this.component;
  }
}

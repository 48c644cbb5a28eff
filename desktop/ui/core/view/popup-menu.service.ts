import { ApplicationRef, createComponent, EnvironmentInjector, inject, Injectable } from '@angular/core';
import { cleanMenuTemplate, type MenuTemplateItem } from './menu-template.ts';
import { PopupMenuComponent } from './popup-menu.component.ts';

/** The window's pop-up menu. */
@Injectable({ providedIn: 'root' })
export class PopupMenuService {
  private readonly app = inject(ApplicationRef);
  private readonly injector = inject(EnvironmentInjector);
  private component: PopupMenuComponent | undefined;

  /** Opens a menu at the pointer, in place of an open one. An empty template opens nothing. */
  open(template: MenuTemplateItem[], at: { clientX: number; clientY: number }): void {
    const items = cleanMenuTemplate(template);
    if (items.length) this.menu().open(items, at.clientX, at.clientY);
  }

  close(): void {
    this.component?.close();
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

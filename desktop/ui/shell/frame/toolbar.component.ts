import { Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { MatTooltip } from '@angular/material/tooltip';
import { provideIcons } from '@ng-icons/core';
import { tablerArrowLeft, tablerArrowRight, tablerLayoutSidebarLeftExpand } from '@ng-icons/tabler-icons';
import { AppButtonComponent, CommandBus, CommandId, IconButtonComponent, LayoutService } from '../../core/index.ts';
import { OneStopDirective } from '../../widgets/index.ts';
import { AddressBarComponent } from './address-bar.component.ts';
import { ProgressStripComponent } from './progress-strip.component.ts';
import { WindowControlsComponent } from './window-controls.component.ts';

/** Above every framed screen: the window row, the way back and forward with the address bar, and running tasks. */
@Component({
  selector: 'vex-toolbar',
  imports: [
    AddressBarComponent,
    AppButtonComponent,
    IconButtonComponent,
    MatTooltip,
    OneStopDirective,
    ProgressStripComponent,
    WindowControlsComponent,
  ],
  viewProviders: [provideIcons({ tablerArrowLeft, tablerArrowRight, tablerLayoutSidebarLeftExpand })],
  template: `
    <orvik-window-controls />
    <div class="address-row">
      @if (!isDesktop()) {
        <button iconButton="Open sidebar" icon="tablerLayoutSidebarLeftExpand" (click)="openSidenav()"></button>
      }
      <div class="history" role="group" aria-label="History" orvikOneStop>
        <orvik-button
          id="id-orvik-toolbar-clickable-nav-back"
          buttonType="transparent"
          icon="tablerArrowLeft"
          iconSize="14px"
          ariaLabel="Go back"
          matTooltip="Go back"
          (click)="goBack($event)"
        />
        <orvik-button
          id="id-orvik-toolbar-clickable-nav-forward"
          buttonType="transparent"
          icon="tablerArrowRight"
          iconSize="14px"
          ariaLabel="Go forward"
          matTooltip="Go forward"
          (click)="goForward($event)"
        />
      </div>
      <orvik-address-bar />
    </div>
    <orvik-progress-strip />
  `,
})
export class ToolbarComponent {
  private readonly layoutService = inject(LayoutService);
  private readonly commandBus = inject(CommandBus);
  protected readonly isDesktop = toSignal(this.layoutService.isDesktop$);

  protected openSidenav(): void {
    this.layoutService.openSidenav();
  }

  protected async goBack(event: Event): Promise<void> {
    event.stopPropagation();
    await this.commandBus.dispatch(CommandId.NavigationBack, {});
  }

  protected async goForward(event: Event): Promise<void> {
    event.stopPropagation();
    await this.commandBus.dispatch(CommandId.NavigationForward, {});
  }
}

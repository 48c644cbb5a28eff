import {
  createFlexibleConnectedPositionStrategy,
  createOverlayRef,
  createRepositionScrollStrategy,
  type ConnectedPosition,
} from '@angular/cdk/overlay';
import { ComponentPortal } from '@angular/cdk/portal';
import { Injectable, Injector, inject } from '@angular/core';
import { swallowSecondClick } from '../../core/index.ts';
import { PopoverHostComponent } from './popover-host.component.ts';
import { PopoverRef, type PopoverOptions } from './popover-ref.ts';

/** Shows a small panel beside an element of the page, over a backdrop that closes it. */
@Injectable({ providedIn: 'root' })
export class PopoverService {
  private readonly injector = inject(Injector);

  open<D>(options: PopoverOptions<D>): PopoverRef<D> {
    const { origin, content, data, width, height, position, offsetX = 0, offsetY = 0 } = options;
    const overlay = createOverlayRef(this.injector, {
      hasBackdrop: true,
      backdropClass: 'popover-backdrop',
      width,
      height,
      positionStrategy: createFlexibleConnectedPositionStrategy(this.injector, origin)
        .withPositions(position ?? this.getPositions())
        .withDefaultOffsetX(offsetX)
        .withDefaultOffsetY(offsetY)
        .withFlexibleDimensions(true)
        .withPush(true)
        .withTransformOriginOn('.popover'),
      scrollStrategy: createRepositionScrollStrategy(this.injector),
    });
    swallowSecondClick();
    const ref = new PopoverRef(overlay, content, data);
    const injector = Injector.create({ parent: this.injector, providers: [{ provide: PopoverRef, useValue: ref }] });
    overlay.attach(new ComponentPortal(PopoverHostComponent, null, injector));
    return ref;
  }

  /** Above the origin, else below it. */
  getPositions(): ConnectedPosition[] {
    return [
      { originX: 'center', originY: 'top', overlayX: 'center', overlayY: 'bottom' },
      { originX: 'center', originY: 'bottom', overlayX: 'center', overlayY: 'top' },
    ];
  }
}

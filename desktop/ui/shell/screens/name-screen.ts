import { DestroyRef, inject } from '@angular/core';
import { AddressBarStateService } from '../../core/index.ts';

/** Names the screen in the address bar and the window's title, for as long as it shows. */
export function nameScreen(label: string): void {
  const adressbarStateService = inject(AddressBarStateService);
  const title = document.title;
  adressbarStateService.setAddressBarLabel(label);
  inject(DestroyRef).onDestroy(() => {
    if (adressbarStateService.getCurrentLabel() !== label) return;
    adressbarStateService.setAddressBarLabel('');
    document.title = title;
  });
}

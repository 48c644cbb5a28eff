import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { AddressBarStateService } from './address-bar-state.service.ts';

/** The screen that shows the current folder. */
export const WORKSPACE_SCREEN = '/workspace';

/** Changes the window's screen. Whoever does it for a person also records it in the history. */
@Injectable({ providedIn: 'root' })
export class ScreenService {
  private readonly router = inject(Router);
  private readonly adressbarStateService = inject(AddressBarStateService);

  /**
   * The address to come back to. The workspace screen's queries are left out: they ask for a folder, once,
   * and coming back to them would undo the way back.
   */
  current(): string {
    const { url } = this.router;
    return url.startsWith(`${WORKSPACE_SCREEN}?`) ? WORKSPACE_SCREEN : url;
  }

  async show(url: string): Promise<void> {
    await this.router.navigateByUrl(url);
    // There the address bar shows the folder; every other screen names itself.
    if (url === WORKSPACE_SCREEN) this.adressbarStateService.setAddressBarLabel('');
  }
}

import { Injectable } from '@angular/core';
import { withSigns } from '../text/with-signs.ts';
import { AnnouncedValue } from './announced-value.ts';

/** The label that the address bar shows in place of the path, while there is one. */
@Injectable({ providedIn: 'root' })
export class AddressBarStateService {
  private readonly label = new AnnouncedValue('');
  readonly onChangeLabel$ = this.label.onSet$;

  /** A label also names the window; an empty one leaves its title as it is. */
  setAddressBarLabel(label: string): void {
    if (label) document.title = withSigns(label);
    this.label.set(label);
  }

  getCurrentLabel(): string {
    return this.label.get();
  }
}

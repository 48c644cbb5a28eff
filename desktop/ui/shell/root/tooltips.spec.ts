import { Component } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { openDialog } from '../../core/index.ts';
import { openForTest, press } from '../../testing/dialogs.ts';
import { mount } from '../../testing/mount.ts';
import { provideTooltips } from './tooltips.ts';

@Component({
  imports: [MatTooltip],
  template: '<button #tip="matTooltip" matTooltip="Help" (focus)="tip.show(0)"></button>',
})
class WithTooltip {}

async function showTooltip(): Promise<void> {
  document.querySelector('button')!.focus();
  await vi.waitFor(() => expect(document.querySelector('mat-tooltip-component .mat-mdc-tooltip-show')).toBeTruthy());
}

it('closes a dialog with the Escape key although one of its tooltips shows', async () => {
  await openForTest((dialog) => openDialog(dialog, WithTooltip, {}), [provideTooltips()]);
  await showTooltip();
  await press('Escape');
  await vi.waitFor(() => expect(document.querySelector('mat-dialog-container')).toBeNull());
});

it('hides a tooltip with the Escape key where there is no dialog to close', async () => {
  await mount(WithTooltip, { providers: [provideTooltips()] });
  await showTooltip();
  await press('Escape');
  await vi.waitFor(() => expect(document.querySelector('.mat-mdc-tooltip-show')).toBeNull());
});

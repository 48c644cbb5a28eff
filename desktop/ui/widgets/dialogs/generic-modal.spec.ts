import { click, openForTest, press, textOf } from '../../testing/dialogs.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { openGenericModal, type GenericModalData } from './generic-modal.ts';

const id = 'id-orvik-generic-modal-';
const remove = { id: 1, label: 'Delete', buttonType: 'warning' } as const;
const keep = { id: 2, label: 'Keep', buttonType: 'primary' } as const;
const noAction = { id: -1, label: '', buttonType: 'primary' };

const open = (data: Partial<GenericModalData> = {}) =>
  openForTest((dialog) => openGenericModal(dialog, { actions: [remove, keep], ...data }));

beforeEach(() => installNodeHost());

it('shows the text as it is, and answers with the action and every checkbox', async () => {
  const checkboxes = [
    { id: 'cl', label: 'Delete pending changelist' },
    { id: 'files', label: 'Delete files', defaultChecked: true },
  ];
  const { answer } = await open({ title: 'Delete?', infoMessage: '<b>art</b>\nall of it', checkboxes });
  expect(document.querySelector('[role=dialog] h2')!.textContent).toBe('Delete?');
  expect(textOf(`${id}comparable-info-message`)).toBe('<b>art</b>\nall of it');
  document.querySelectorAll<HTMLElement>('[type=checkbox]')[0]!.click();
  await click(`${id}clickable-action-0`);
  expect(await answer).toEqual({ proceed: true, action: remove, checkboxValues: { cl: true, files: true } });
});

it.each(['cancel', 'close'])('refuses by the %s button', async (button) => {
  const { answer } = await open({ checkboxes: [{ id: 'cl', label: 'x', defaultChecked: true }] });
  expect(textOf(`${id}comparable-info-message`)).toBe('You should not be here. Please leave.');
  expect(document.querySelector('h2')!.textContent).toBe('This is awkward');
  await click(`${id}clickable-${button}`);
  expect(await answer).toEqual({ proceed: false, action: noAction, checkboxValues: {} });
});

it('answers nothing when it is dismissed', async () => {
  const { answer } = await open();
  await press('Escape');
  expect(await answer).toBeUndefined();
});

it('leaves the actions as the only way out when it has no cancel button', async () => {
  const { answer } = await open({ hideCancel: true });
  await press('Escape');
  document.querySelector<HTMLElement>('.cdk-overlay-backdrop')!.click();
  const buttons = [...document.querySelectorAll('[role=dialog] button')].map((button) => button.textContent!.trim());
  expect(buttons).toEqual(['Delete', 'Keep']);
  await click(`${id}clickable-action-1`);
  expect((await answer)?.action).toEqual(keep);
});

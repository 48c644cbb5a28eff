import { click, fill, openForTest, press } from '../../testing/dialogs.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { openUpdatePasswordModal } from './update-password-modal.component.ts';

const id = 'id-orvik-update-password-modal-clickable-';
const errors = () => [...document.querySelectorAll('.field-error')].map((error) => error.textContent!.trim());
const open = (requireCurrent: boolean) =>
  openForTest((dialog) =>
    openUpdatePasswordModal(dialog, { title: 'Update', xqport: 'forge:1666', xquser: 'mira', requireCurrent }),
  );

beforeEach(() => void installNodeHost());

it('wants the old password, and the new one twice', async () => {
  const { answer } = await open(true);
  await click(`${id}submit`);
  expect(errors()).toEqual(['Please enter your current password.', 'Please enter a new password.']);
  await fill(`${id}current-input`, 'old');
  await fill(`${id}new-input`, 'new');
  await click(`${id}submit`);
  expect(errors()).toEqual(['The passwords do not match.']);
  expect(document.activeElement!.id).toBe(`${id}confirm-input`);
  await click(`${id}new-toggle`);
  const types = ['current', 'new', 'confirm'].map((field) => document.getElementById(`${id}${field}-input`)!);
  expect(types.map((field) => field.getAttribute('type'))).toEqual(['password', 'text', 'text']);
  await fill(`${id}confirm-input`, 'new');
  await press('Enter');
  expect(await answer).toEqual({ proceed: true, currentPassword: 'old', newPassword: 'new' });
});

it('asks for no old password where there was none', async () => {
  const { answer } = await open(false);
  expect(document.getElementById(`${id}current-input`)).toBeNull();
  await fill(`${id}new-input`, 'new');
  await click(`${id}cancel`);
  expect(await answer).toEqual({ proceed: false, currentPassword: '', newPassword: '' });
});

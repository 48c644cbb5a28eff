import { click, openForTest, press, textOf } from '../../testing/dialogs.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { openCharsetModal, type CharsetModalData } from './charset-modal.ts';

const id = 'id-orvik-login-modal-clickable-charset-';
const open = (data: Partial<CharsetModalData> = {}) =>
  openForTest((dialog) => openCharsetModal(dialog, { title: 'Select character encoding', ...data }));
const field = () => document.getElementById(`${id}input`) as HTMLInputElement;
const options = () => [...document.querySelectorAll('[role=option]')].map((option) => option.textContent!.trim());

beforeEach(() => {
  installNodeHost();
  Element.prototype.scrollIntoView = () => {};
});

it.each([
  ['koi8-r', 'Cyrillic (KOI8-R)', 'koi8-r'],
  ['Cyrillic (KOI8-R)', 'Cyrillic (KOI8-R)', 'koi8-r'],
  ['latin-9', 'Unicode (UTF-8)', 'utf8'],
  ['constructor', 'Unicode (UTF-8)', 'utf8'],
  [undefined, 'Unicode (UTF-8)', 'utf8'],
])('starts at %s with "%s"', async (defaultCharset, label, xqcharset) => {
  const { answer } = await open({ defaultCharset });
  expect(field().value).toBe(label);
  await click(`${id}complete`);
  expect(await answer).toEqual({ proceed: true, xqcharset });
});

it('lists every set in the order of its key, and closes at a click elsewhere', async () => {
  const { answer } = await open({ infoMessage: '<b>forge:1666</b> is a Unicode server<img src=x onerror=alert(1)>' });
  expect(document.getElementById('id-orvik-login-modal-comparable-charset-info')!.innerHTML).toBe(
    '<b>forge:1666</b> is a Unicode server<img src="x">',
  );
  await click(`${id}input`);
  expect(options()).toHaveLength(33);
  expect([0, 3, 32].map((i) => textOf(`${id}option-${i}`))).toEqual([
    'Central European (CP1250)',
    'Western European (CP850)',
    'Western European (Windows-1252)',
  ]);
  document.querySelector<HTMLElement>('[role=dialog] h2')!.click();
  await press('Shift');
  expect(options()).toEqual([]);

  await click(`${id}dropdown`);
  await click(`${id}option-4`);
  expect(field().value).toBe('Central European (CP852)');
  await click(`${id}cancel`);
  expect(await answer).toEqual({ proceed: false, xqcharset: 'cp852' });
});

it('can be answered from the keyboard, though its buttons are not in the Tab order', async () => {
  const { answer } = await open();
  expect(document.activeElement!.id).toBe(field().id);
  for (const key of ['ArrowDown', 'j', 'ArrowDown', 'ArrowUp', 'Enter']) await press(key);
  expect(field().value).toBe('Japanese (EUC-JP)');
  for (const key of ['ArrowDown', 'End', 'Escape']) await press(key);
  expect(options()).toEqual([]);
  await press('Enter');
  expect(await answer).toEqual({ proceed: true, xqcharset: 'eucjp' });
});

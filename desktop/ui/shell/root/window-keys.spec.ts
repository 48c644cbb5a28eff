import { TestBed } from '@angular/core/testing';
import { installNodeHost } from '../../testing/node-host.ts';
import { AppMenu } from './app-menu.ts';
import { windowKeyAction } from './window-keys.ts';

type System = Parameters<typeof windowKeyAction>[1]['platform'];

/** "Ctrl+Shift+I" as the event that a keyboard makes. */
function pressed(keys: string): Parameters<typeof windowKeyAction>[0] {
  const parts = keys.split('+');
  const key = parts.at(-1)!;
  return {
    key: '',
    code: /^[A-Z]$/.test(key) ? `Key${key}` : key,
    ctrlKey: parts.includes('Ctrl'),
    metaKey: parts.includes('Command'),
    altKey: parts.includes('Option'),
    shiftKey: parts.includes('Shift'),
  };
}

it.each<[string, System, packaged: boolean, string | undefined]>([
  ['Backspace', 'win32', true, 'back'],
  ['Backspace', 'darwin', true, undefined],
  ['Backspace', 'linux', true, undefined],
  ['Ctrl+Shift+I', 'linux', false, 'nothing'],
  ['Command+Option+I', 'darwin', true, 'nothing'],
  ['Command+Option+I', 'darwin', false, undefined],
  ['Ctrl+N', 'linux', true, 'newWindow'],
  ['Ctrl+N', 'darwin', true, undefined],
  ['Command+N', 'darwin', true, 'newWindow'],
  ['Command+BracketLeft', 'darwin', true, 'back'],
  ['Command+BracketRight', 'darwin', true, 'forward'],
  ['Ctrl+BracketLeft', 'linux', true, undefined],
])('%s on %s (packaged: %s) means %s', (keys, platform, packaged, action) => {
  expect(windowKeyAction(pressed(keys), { platform, packaged })).toBe(action);
});

it('closes the program at the letter Q, and not at A, which French keyboards have in its place', () => {
  const node = installNodeHost();
  TestBed.inject(AppMenu).listen(() => {});
  const press = (key: string, code: string) =>
    dispatchEvent(new KeyboardEvent('keydown', { key, code, ctrlKey: true }));
  press('a', 'KeyQ');
  expect(node.sent).toEqual([]);
  press('q', 'KeyA');
  expect(node.sent).toEqual([['close-me']]);
});

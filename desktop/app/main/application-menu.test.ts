import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AppWindow } from '../shell/app-window.ts';
import { drawnMenu, getMenuTemplate } from './application-menu.ts';
import { menuChannels } from './menu-actions.ts';

const labels = (isDebugVersion: boolean, platform: string, menu: string): unknown[] =>
  drawnMenu(getMenuTemplate(isDebugVersion, platform), platform)
    .items.find(({ label }) => label === menu)!
    .submenu!.map(({ label, type }) => label ?? type);

test('developers get three entries more, and macOS its own order', () => {
  const view = ['Actual Size', 'Zoom In', 'Zoom Out', 'separator', 'Toggle Full Screen'];
  assert.deepEqual(labels(false, 'linux', 'View'), view);
  assert.deepEqual(labels(true, 'linux', 'View').slice(4), view);
  assert.deepEqual(labels(false, 'linux', 'File'), ['New Window...', 'Preferences…', 'separator', 'Quit']);
  assert.deepEqual(labels(false, 'darwin', 'Ravelint Orvik').slice(0, 3), ['About...', 'separator', 'Preferences…']);
});

test('entries that lead nowhere in this build say why, and can not be chosen', () => {
  const { items } = drawnMenu(getMenuTemplate(false, 'linux', 'your system installs them'), 'linux');
  const help = items.at(-1)!.submenu!;
  assert.deepEqual(help.slice(2, 6), [
    { label: 'Check for Updates…', hint: 'your system installs them', enabled: false },
    { type: 'separator' },
    { label: 'Documentation', hint: undefined, choice: help[4]!.choice },
    { label: 'Release Notes', hint: undefined, choice: help[5]!.choice },
  ]);
});

test('what is chosen in a window reaches the window that it is meant for', async () => {
  const sent: unknown[][] = [];
  const note = (kind: string) => (channel: string, payload?: unknown) => void sent.push([kind, channel, payload]);
  const window = { post: note('now'), postWhenHeard: note('when heard') } as unknown as AppWindow;
  let focused: AppWindow | undefined;
  const channels = menuChannels({
    isDebugVersion: false,
    windows: { createNewWindow: () => window, getFirstWindow: () => window },
    focusedWindow: () => focused,
    missingUpdates: '',
    checkForUpdates: () => Promise.reject(new Error('offline')),
    quit: () => {},
  });
  await channels['show-app-menu'](window);
  assert.deepEqual(sent, []);
  focused = window;
  await channels['show-app-menu'](window);
  const help = (sent.pop()![2] as ReturnType<typeof drawnMenu>['items']).at(-1)!;
  const choose = (label: string): unknown =>
    channels['app-menu-choice'](window, help.submenu!.find((item) => item.label === label)!.choice!);
  await choose('About...');
  await choose('Check for Updates…');
  assert.deepEqual(sent, [
    ['when heard', 'show-about-dialog', undefined],
    ['when heard', 'update-error', 'offline'],
  ]);
});

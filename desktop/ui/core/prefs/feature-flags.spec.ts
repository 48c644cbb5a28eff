import { TestBed } from '@angular/core/testing';
import { installNodeHost } from '../../testing/node-host.ts';
import { makeDirSync } from '../files/file-system.ts';
import { getAppData } from './app-folders.ts';
import { AGENTS_FLAG, CHAT_FLAG, FeatureFlagsService, TERMINAL_FLAG } from './feature-flags.service.ts';
import { Prefs } from './prefs.ts';

beforeEach(() => {
  installNodeHost();
  makeDirSync(getAppData());
});

it.each([
  [' $chat ', CHAT_FLAG, true],
  ['$chat OFF', CHAT_FLAG, false],
  ['$chat 0', CHAT_FLAG, false],
  ['$chat=off', CHAT_FLAG, true],
  ['$chatter', CHAT_FLAG, true],
  ['$terminal true', TERMINAL_FLAG, true],
])('reads "%s" as a switch', (text, flag, active) => {
  expect(TestBed.inject(FeatureFlagsService).parseFeatureCommand(text)).toEqual({ flag, active });
});

it('takes other texts for addresses', () => {
  const flags = TestBed.inject(FeatureFlagsService);
  expect([flags.parseFeatureCommand('chat'), flags.isFeatureFlag(' $chat')]).toEqual([undefined, '']);
});

it('keeps the assistants on for later windows, and everything else for this one', async () => {
  await Prefs.newInit();
  const here = TestBed.inject(FeatureFlagsService);
  const heard: unknown[] = [];
  here.onToggleFeatureFlag$.subscribe((toggle) => heard.push(toggle));
  for (const flag of [TERMINAL_FLAG, TERMINAL_FLAG, AGENTS_FLAG, CHAT_FLAG]) here.toggleFeatureFlag(flag, true);
  expect(heard).toHaveLength(4);

  TestBed.resetTestingModule();
  const next = TestBed.inject(FeatureFlagsService);
  expect([next.isAgentsEnabled(), next.isActive(AGENTS_FLAG)]).toEqual([true, false]);
  expect([next.isChatEnabled(), next.isActive(TERMINAL_FLAG)]).toEqual([true, false]);
  for (const flag of [AGENTS_FLAG, CHAT_FLAG]) next.toggleFeatureFlag(flag, false);
  expect([next.isAgentsEnabled(), next.isChatEnabled()]).toEqual([false, false]);
});

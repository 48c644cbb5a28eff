import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { LayoutService } from './layout.service.ts';
import { currentMessageSeq, messagesSince, recordUserMessage, UserMessageKind } from './log/user-message-log.ts';

// All specs share one storage.
beforeEach(() => localStorage.clear());
afterEach(() => localStorage.clear());

it.each([
  [undefined, '90', false, 240],
  ['1', '300.7px', true, 300],
  ['yes', 'tall', false, 240],
])('remembers the console as %s and %s', async (expanded, height, open, pixels) => {
  if (expanded) localStorage.setItem('terminal.expanded', expanded);
  localStorage.setItem('terminal.height', height);
  const layout = TestBed.inject(LayoutService);
  expect([await firstValueFrom(layout.statusbarCollapsedOpen$), layout.terminalHeight]).toEqual([open, pixels]);
  layout.toggleStatusbar();
  layout.setTerminalHeight(400);
  expect(localStorage.getItem('terminal.expanded')).toBe(String(!open));
  expect([localStorage.getItem('terminal.height'), layout.terminalHeight]).toEqual(['400', 400]);
});

it('keeps the last fifty messages that the user saw', () => {
  const first = currentMessageSeq();
  for (let count = 0; count < 60; count++) recordUserMessage(UserMessageKind.Info, `${count}`);
  expect(currentMessageSeq()).toBe(first + 60);
  expect(messagesSince(first).map((message) => message.text)).toEqual(
    Array.from({ length: 50 }, (_, at) => `${at + 10}`),
  );
  expect(messagesSince(first + 54)).toHaveLength(6);
});

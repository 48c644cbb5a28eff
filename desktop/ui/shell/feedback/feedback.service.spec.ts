import { TestBed } from '@angular/core/testing';
import { messagesSince } from '../../core/index.ts';
import { click, drawn, openForTest, press } from '../../testing/dialogs.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { CrashReportClient } from '../../telemetry/crash-report-client.ts';
import { FeedbackService } from './feedback.service.ts';

const message = () => document.getElementById('id-orvik-feedback-clickable-message') as HTMLTextAreaElement | null;
const lastMessage = () => messagesSince(0).at(-1)?.text;

beforeEach(() => installNodeHost());

it('keeps the words until they have arrived', async () => {
  const captureFeedback = vi.fn().mockRejectedValueOnce(new Error('no network')).mockResolvedValueOnce(undefined);
  const client = { provide: CrashReportClient, useValue: { isEnabled: true, captureFeedback } };
  await openForTest(() => TestBed.inject(FeedbackService).sendFeedback(), [client]);
  message()!.value = 'More blue, please';
  message()!.dispatchEvent(new Event('input'));
  await drawn();
  await press('Escape');
  await click('id-orvik-feedback-clickable-send');
  expect(document.querySelector('[role=alert]')!.textContent).toBe('Your feedback could not be sent: no network');
  await click('id-orvik-feedback-clickable-send');
  expect([message(), lastMessage()]).toEqual([null, 'Thank you for your feedback.']);
  expect(captureFeedback.mock.lastCall).toEqual([{ message: 'More blue, please' }]);
});

it('does not ask for words that it could not send', async () => {
  await openForTest(() => TestBed.inject(FeedbackService).sendFeedback());
  expect([message(), lastMessage()]).toEqual([null, "Feedback can't be sent from this version of Orvik."]);
});

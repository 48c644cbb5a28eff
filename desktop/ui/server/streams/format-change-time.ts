import { readableTimeFormatter } from '../../core/index.ts';

/** A server's time, which comes in seconds; anything else stays as it is. */
export function formatChangeTime(time: string): string {
  const seconds = Number.parseInt(time, 10);
  return Number.isNaN(seconds) ? time : readableTimeFormatter.format(seconds * 1000);
}

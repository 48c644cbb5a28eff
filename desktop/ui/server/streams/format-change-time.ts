const format = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

/** A server's time, which comes in seconds; anything else stays as it is. */
export function formatChangeTime(time: string): string {
  const seconds = Number.parseInt(time, 10);
  return Number.isNaN(seconds) ? time : format.format(seconds * 1000);
}

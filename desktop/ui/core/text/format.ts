/** The largest unit that a number reaches, and the number in it, without trailing zeros. */
function inUnits(value: number, base: number, units: string[], decimals: number): { text: string; unit: string } {
  let step = 0;
  while (step < units.length - 1 && value >= base ** (step + 1)) step++;
  return { text: String(Number((value / base ** step).toFixed(Math.max(0, decimals)))), unit: units[step]! };
}

/** A size for people; -1 stands for "not known" and gives nothing. */
export function formatBytes(bytes: number, decimals = 2): string {
  if (bytes === -1) return '';
  const units = ['Bytes', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];
  const { text, unit } = inUnits(bytes, 1024, units, decimals);
  return `${text} ${unit}`;
}

/** The size that a server gives as text. */
export function formatByteStr(size: string): string {
  const bytes = Number(size);
  return formatBytes(bytes >= 0 ? bytes : 0);
}

export function formatCount(count: number, decimals = 2): string {
  if (count < 1000) return count.toLocaleString();
  const { text, unit } = inUnits(count, 1000, ['', 'K', 'M', 'B', 'T'], decimals);
  return text + unit;
}

/** The beginning of a text that has more than so many characters, never half of one. */
export function truncateString(text: string, length: number): string {
  const characters = Array.from(text);
  return characters.length > length ? `${characters.slice(0, length).join('')}...` : text;
}

/** An amount of things, with a noun that takes an "s". */
export const counted = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? '' : 's'}`;

const MOST_NAMES = 4;

/** Some names, and how many others there are. */
export const someOf = (names: readonly string[]): string =>
  names.slice(0, MOST_NAMES).join(', ') + (names.length > MOST_NAMES ? ` and ${names.length - MOST_NAMES} more` : '');

export const isOrAre = (count: number): string => (count === 1 ? 'is' : 'are');

const SECONDS = { day: 86_400, hour: 3600, minute: 60 };

/** How long ago a moment was, or its date once it is six days old. */
export function formatTimeAgo(time: number, now = Date.now()): string {
  const seconds = Math.floor(now - time) / 1000;
  if (seconds >= 6 * SECONDS.day) {
    const date = new Date(time);
    return `${date.toLocaleDateString()} ${date.toLocaleTimeString()}`;
  }
  for (const [unit, length] of Object.entries(SECONDS)) {
    const count = Math.floor(seconds / length);
    if (count >= 1) return `${counted(count, unit)} ago`;
  }
  return 'Just now';
}

/** The same for a server's timestamp: a text that holds seconds. */
export function humanReadableTimeAgoRavelintTimestamp(seconds: string, now = Date.now()): string {
  return formatTimeAgo(Number.parseInt(seconds, 10) * 1000, now);
}

/** Writes times in one form. It is made at its first use, which takes long enough to be felt while a window opens. */
function timeFormatter(options: Intl.DateTimeFormatOptions): { format(time: number | Date): string } {
  let made: Intl.DateTimeFormat | undefined;
  return { format: (time) => (made ??= new Intl.DateTimeFormat(undefined, options)).format(time) };
}

export const dateTimeFormatter = timeFormatter({
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
});

/** With the month's name, and without seconds. */
export const readableTimeFormatter = timeFormatter({
  year: 'numeric',
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

export function shortVersionHash(hash: string): string {
  return hash.slice(0, 6);
}

/** The code units of a text in hexadecimal, for ids of elements. */
export function toHexString(text: string): string {
  let codes = '';
  for (let place = 0; place < text.length; place++) codes += text.charCodeAt(place).toString(16);
  return codes;
}

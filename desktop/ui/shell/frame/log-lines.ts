import type { LogEntry } from '../../core/index.ts';

const labels: Record<string, string> = { default: 'Default Logger', main: 'Main Process', orvik: 'Orvik CLI' };

export const getLoggerLabel = (name: string): string => labels[name] ?? name;

const pad = (value: number, length = 2): string => String(value).padStart(length, '0');

/** Local time to the millisecond. */
export function timeOfDay(date: Date): string {
  const clock = [date.getHours(), date.getMinutes(), date.getSeconds()].map((part) => pad(part)).join(':');
  return `${clock}.${pad(date.getMilliseconds(), 3)}`;
}

export interface LogRow {
  log: LogEntry;
  text: string;
  /** The entry's other lines follow it. */
  isFirst: boolean;
}

/** Rows have one height, so a message of several lines takes as many of them. */
export const rowsOf = (log: LogEntry): LogRow[] =>
  log.message.split('\n').map((text, line) => ({ log, text, isFirst: line === 0 }));

/** The whole log as text for other programs, without empty lines. */
export function logAsText(entries: LogEntry[]): string {
  return entries
    .map(({ timestamp, loggerName, message }) => `[${timestamp.toISOString()}] ${loggerName}: ${message}`)
    .join('\n')
    .replace(/\n{2,}/g, '\n');
}

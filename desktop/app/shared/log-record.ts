export const LogSeverity = { Normal: 0, Warning: 1, Error: 2 } as const;
export type LogSeverity = (typeof LogSeverity)[keyof typeof LogSeverity];

/** One line of a log as host and windows exchange it. */
export interface LogRecord {
  /** Milliseconds since the epoch. */
  timestamp: number;
  loggerName: string;
  severity: LogSeverity;
  message: string;
}

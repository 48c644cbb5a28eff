export interface Span {
  name: string;
  /** Milliseconds since the epoch. */
  start: number;
  end: number;
  data: Record<string, unknown>;
}

/** One report on its way to the crash-report service. Without a `type` it tells of an error. */
export interface CrashReportEvent {
  type?: 'transaction' | 'feedback';
  id: string;
  /** ISO 8601, UTC. */
  time: string;
  release: string;
  exception?: { values: { type: string; value: string; stacktrace?: { text: string } }[] };
  contexts?: { trace?: { data: Record<string, unknown> } };
  spans?: Span[];
  breadcrumbs?: unknown[];
  user?: { id?: string; name?: string; email?: string };
  tags?: Record<string, string>;
  [more: string]: unknown;
}

/** May change an event, or drop it by answering null. */
export type EventProcessor = (event: CrashReportEvent) => CrashReportEvent | null;

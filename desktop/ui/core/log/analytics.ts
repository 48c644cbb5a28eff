/** The usage statistics, as far as the core takes part in them. The program's telemetry provides it. */
export abstract class Analytics {
  /** Records an event; nothing leaves the machine while the user has opted out. */
  abstract capture(event: string, properties?: Record<string, string | number | boolean>): void;
}

/** The measuring part of the crash reports, for whoever holds up the window on purpose. */
export abstract class CrashReports {
  /** Marks the performance span that is being measured, if there is one. */
  abstract setSpanAttribute(name: string, value: unknown): void;
}

import { Injectable } from '@angular/core';
import { manifest } from '../../app/shared/manifest.ts';
import { InvokeCliError, setCrashReporter } from '../backend/index.ts';
import type { CrashReportEvent, EventProcessor, Span } from './crash-report-event.ts';
import { removePathAndFileSubstring } from './crash-report-scrubbing.ts';

export interface Feedback {
  message: string;
  name?: string;
  email?: string;
}

/** Where an error came from. A stack begins with the message, which may name the user's files. */
function callsOf({ stack = '', message }: Error): string {
  const calls = stack.replace(message, () => '').split('\n');
  return calls.filter((line) => /^\s+at /.test(line)).join('\n');
}

/** Sends errors, measured times and the user's words to the crash-report service; with no address it sends nothing. */
@Injectable({ providedIn: 'root' })
export class CrashReportClient {
  /** Where reports go. */
  address: string = manifest.services.crashReports;
  private user: CrashReportEvent['user'];
  private tags: Record<string, string> = {};
  private readonly processors: EventProcessor[] = [];
  private readonly running: Span[] = [];
  private measured: Span[] = [];

  constructor() {
    setCrashReporter((error, { args }) => {
      // Arguments name folders and files.
      void this.captureException(error, { args: args.map(removePathAndFileSubstring) });
    });
  }

  get isEnabled(): boolean {
    return this.address !== '';
  }

  setUser(user: { id: string }): void {
    this.user = user;
  }

  setTags(tags: Record<string, string>): void {
    this.tags = { ...this.tags, ...tags };
  }

  /** Every later event passes it. */
  addEventProcessor(processor: EventProcessor): void {
    this.processors.push(processor);
  }

  /** Reports an error; true when the report was sent. Never throws: a report must not cause the next failure. */
  async captureException(thrown: unknown, extra?: Record<string, unknown>): Promise<boolean> {
    // What the back end wrote tells of the user's files, and stays here.
    const safe = thrown instanceof InvokeCliError ? thrown.forCrashReport() : thrown;
    const error = safe instanceof Error ? safe : new Error(String(safe));
    const stacktrace = { text: callsOf(error) };
    const exception = { values: [{ type: error.name, value: error.message, stacktrace }] };
    try {
      return await this.send({ exception, extra });
    } catch (failure) {
      console.warn('A crash report could not be sent:', failure);
      return false;
    }
  }

  /** Sends what the user wrote; rejects when it did not arrive. */
  async captureFeedback({ message, name, email }: Feedback): Promise<void> {
    if (!this.isEnabled) throw new Error("Feedback can't be sent from this version of Orvik.");
    await this.send({ type: 'feedback', message, user: { ...this.user, name, email } });
  }

  /**
   * Measures until the returned function is called. What begins while something else is measured belongs to it, and
   * the whole is reported when its last part has ended.
   */
  startSpan(name: string): () => void {
    const span: Span = { name, start: Date.now(), end: 0, data: {} };
    this.running.push(span);
    return () => {
      const at = this.running.indexOf(span);
      if (at < 0) return;
      this.running.splice(at, 1);
      span.end = Date.now();
      this.measured.push(span);
      if (!this.running.length) this.reportMeasured();
    };
  }

  /** Notes something about what is being measured right now; nothing when that is nothing. */
  setSpanAttribute(name: string, value: unknown): void {
    const span = this.running.at(-1);
    if (span) span.data[name] = value;
  }

  private reportMeasured(): void {
    const [first, ...spans] = this.measured.toSorted((a, b) => a.start - b.start);
    this.measured = [];
    const { name: transaction, data } = first!;
    // One measurement more or less doesn't matter, least of all to somebody without a network.
    this.send({ type: 'transaction', transaction, contexts: { trace: { data } }, spans }).catch(() => false);
  }

  /** False when there is no address or an event processor dropped the event. */
  private async send(parts: Partial<CrashReportEvent>): Promise<boolean> {
    if (!this.isEnabled) return false;
    const about = { id: crypto.randomUUID(), time: new Date().toISOString(), release: manifest.version };
    // A copy, since the processors change what they get.
    const whole = JSON.stringify({ ...about, user: this.user, tags: this.tags, ...parts });
    let event = JSON.parse(whole) as CrashReportEvent | null;
    for (const process of this.processors) event = event && process(event);
    if (!event) return false;
    // Plain text needs no permission from the service beforehand, so one request is enough.
    const headers = { 'content-type': 'text/plain;charset=UTF-8' };
    const reply = await fetch(this.address, { method: 'POST', headers, body: JSON.stringify(event) });
    if (!reply.ok) throw new Error(`The crash-report service responded with ${reply.status}.`);
    return true;
  }
}

import { Injectable } from '@angular/core';

export interface Span {
  label: string;
  ms: number;
}

export const oneDecimal = (value: number): number => Math.round(10 * value) / 10;

/** Times the parts of a flow while a program runs it by name. Flows mark their spans always; else it costs nothing. */
@Injectable({ providedIn: 'root' })
export class PerfRecorder {
  private depth = 0;
  private open: { label: string; startedAt: number }[] = [];
  private samples: Span[] = [];

  isRecording(): boolean {
    return this.depth > 0;
  }

  beginScope(): void {
    if (this.depth++ === 0) this.empty();
  }

  /** What was recorded, when this closes the outermost scope. */
  endScope(): { spans: Span[]; unbalanced: string[] } {
    if (this.depth === 0 || --this.depth > 0) return { spans: [], unbalanced: [] };
    const recorded = { spans: this.samples, unbalanced: this.open.map((span) => span.label) };
    this.empty();
    return recorded;
  }

  begin(label: string): void {
    if (this.isRecording()) this.open.push({ label, startedAt: performance.now() });
  }

  end(label: string): void {
    const now = performance.now();
    const at = this.open.findLastIndex((span) => span.label === label);
    if (at < 0) return;
    const [span] = this.open.splice(at, 1);
    this.samples.push({ label, ms: oneDecimal(now - span!.startedAt) });
  }

  private empty(): void {
    this.open = [];
    this.samples = [];
  }
}

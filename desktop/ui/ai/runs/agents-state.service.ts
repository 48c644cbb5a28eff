import { inject, Injectable } from '@angular/core';
import { BehaviorSubject, filter, firstValueFrom, map, merge, type Observable, timer } from 'rxjs';
import type { AgentRun } from './agent-run.ts';
import { AuditService } from './audit.service.ts';

export const WAIT_FOR_RUN_TIMEOUT_MS = 180_000;
export const MAX_OUTPUT_BYTES = 1_000_000;
export const TRUNCATION_NOTICE = '\n\n*[output truncated — exceeded display cap]*';

const timedOut = { status: 'error', error: 'Timed out waiting for completion.' } as const;

/** What is left of a run that was removed while somebody waited for it. */
export type LostRun = { id: string } & typeof timedOut;

/** The runs of this window, the newest first. */
@Injectable({ providedIn: 'root' })
export class AgentsStateService {
  private readonly auditService = inject(AuditService);
  private readonly runs = new BehaviorSubject<readonly AgentRun[]>([]);
  readonly runs$: Observable<readonly AgentRun[]> = this.runs;

  getRuns(): readonly AgentRun[] {
    return this.runs.value;
  }

  addRun(run: AgentRun): void {
    this.runs.next([run, ...this.runs.value]);
    const { id: runId, type, provider, workdir, chainId } = run;
    this.auditService.log({ action: 'started', runId, type, provider, workdir, chainId });
  }

  updateRun(runId: string, changes: Partial<AgentRun>): void {
    const run = this.change(runId, () => changes);
    if (!run || !changes.status || changes.status === 'running') return;
    const { type, provider, clNumber, status, error, usage, chainId, localFileMap } = run;
    this.auditService.log({
      action: 'completed',
      runId,
      type,
      provider,
      clNumber,
      status,
      error: error ?? undefined,
      usage,
      chainId,
      fileCount: localFileMap?.size,
    });
  }

  removeRun(runId: string): void {
    this.runs.next(this.runs.value.filter(({ id }) => id !== runId));
  }

  clearRuns(): void {
    this.runs.next([]);
  }

  mergeUsage(runId: string, usage: { input?: number; output?: number }): void {
    this.change(runId, ({ usage: { input, output } = { input: 0, output: 0 } }) => ({
      usage: { input: usage.input ?? input, output: usage.output ?? output },
    }));
  }

  appendOutput(runId: string, text: string): void {
    this.change(runId, ({ output }) => {
      if (output.length >= MAX_OUTPUT_BYTES) return {};
      const joined = output + text;
      if (joined.length <= MAX_OUTPUT_BYTES) return { output: joined };
      return { output: joined.slice(0, MAX_OUTPUT_BYTES) + TRUNCATION_NOTICE };
    });
  }

  /** The run once it has ended. One that takes too long counts as failed, though its answer may still come. */
  waitForRun(runId: string): Promise<AgentRun | LostRun> {
    const ended = this.runs.pipe(
      map(() => this.find(runId)),
      filter((run): run is AgentRun => run !== undefined && run.status !== 'running'),
    );
    const tooLate = timer(WAIT_FOR_RUN_TIMEOUT_MS).pipe(
      map(() => {
        this.updateRun(runId, timedOut);
        return this.find(runId) ?? { id: runId, ...timedOut };
      }),
    );
    return firstValueFrom(merge(ended, tooLate));
  }

  private find(runId: string): AgentRun | undefined {
    return this.runs.value.find(({ id }) => id === runId);
  }

  /** Puts a changed record in the place of the old one. */
  private change(runId: string, changesOf: (run: AgentRun) => Partial<AgentRun>): AgentRun | undefined {
    const run = this.find(runId);
    if (!run) return undefined;
    const changed = { ...run, ...changesOf(run) };
    this.runs.next(this.runs.value.map((other) => (other === run ? changed : other)));
    return changed;
  }
}

import { inject, Injectable } from '@angular/core';
import { errorToMessage } from '../../backend/index.ts';
import { InvocationSource } from '../commands/command-descriptor.ts';
import {
  CommandInvoker,
  InvocationOutcome,
  type InvocationResult,
  resolveDetails,
} from '../commands/command-invoker.ts';
import { oneDecimal, type Span } from '../commands/perf-recorder.ts';
import { StateInspector } from '../state/state-inspector.ts';
import {
  AssertionKind,
  type AssertionResult,
  evaluateAssertion,
  readValuePath,
  type ScriptAssertion,
} from './script-assertions.ts';
import type { ScriptCase, ScriptStep } from './script-case.ts';

export const StepStatus = { Passed: 'passed', Failed: 'failed', TimedOut: 'timedOut', Skipped: 'skipped' } as const;
export type StepStatus = (typeof StepStatus)[keyof typeof StepStatus];

export interface StepResult {
  command: string;
  status: StepStatus;
  /** Absent when the command did not return. */
  outcome?: InvocationOutcome;
  message: string;
  /** Why the step did not pass. */
  failure: string;
  durationMs: number;
  heapUsedMb: number;
  spans: Span[];
  unbalancedSpans?: string[];
  assertions: AssertionResult[];
}

export interface ScriptRunResult {
  name: string;
  passed: boolean;
  /** Why the run never happened. */
  abortReason: string;
  bootToReadyMs: number;
  totalMs: number;
  steps: StepResult[];
}

type StepEnding = Pick<StepResult, 'status'> & Partial<StepResult>;

/** Runs a script case against this window, one command after the other. */
@Injectable({ providedIn: 'root' })
export class ScriptRunner {
  private readonly commandInvoker = inject(CommandInvoker);
  private readonly inspector = inject(StateInspector);

  async run({ name, steps }: ScriptCase, bootToReadyMs: number): Promise<ScriptRunResult> {
    const startedAt = performance.now();
    const results: StepResult[] = [];
    let stopped = false;
    for (const step of steps) {
      const stepStartedAt = performance.now();
      const ending: StepEnding = stopped ? { status: StepStatus.Skipped } : await this.runStep(step).catch(failed);
      const { status, outcome, message = '', failure = '', spans = [], unbalancedSpans, assertions = [] } = ending;
      results.push({
        command: step.command,
        status,
        ...(outcome && { outcome }),
        message,
        failure,
        durationMs: stopped ? 0 : oneDecimal(performance.now() - stepStartedAt),
        heapUsedMb: heapUsedMb(),
        spans,
        ...(unbalancedSpans && { unbalancedSpans }),
        assertions,
      });
      // An outcome that a step expected passes, but what comes after it was written for a command that went ahead.
      stopped ||= status !== StepStatus.Passed || outcome !== InvocationOutcome.Proceeded;
    }
    return {
      name,
      passed: results.every(({ status }) => status === StepStatus.Passed || status === StepStatus.Skipped),
      abortReason: '',
      bootToReadyMs: oneDecimal(bootToReadyMs),
      totalMs: oneDecimal(performance.now() - startedAt),
      steps: results,
    };
  }

  /** The result of a run that never started. */
  aborted(name: string, abortReason: string, bootToReadyMs: number): ScriptRunResult {
    return { name, passed: false, abortReason, bootToReadyMs: oneDecimal(bootToReadyMs), totalMs: 0, steps: [] };
  }

  private async runStep({ awaitBefore, awaitTimeoutMs, ...step }: ScriptStep): Promise<StepEnding> {
    if (awaitBefore) {
      const { stateKey, path } = awaitBefore;
      const holds = (snapshot: unknown) => evaluateAssertion(awaitBefore, readValuePath(snapshot, path)).passed;
      try {
        await this.inspector.waitFor(stateKey, holds, awaitTimeoutMs);
      } catch (error) {
        return { status: StepStatus.Failed, failure: `await predicate never became true: ${errorToMessage(error)}` };
      }
    }
    const result = await within(
      step.timeoutMs,
      this.commandInvoker.invoke(step.command, step.payload, InvocationSource.Script),
    );
    if (!result) return { status: StepStatus.TimedOut, failure: this.describeTimeout(step) };

    const { outcome, message, spans, unbalancedSpans } = result;
    const assertions = this.evaluate(step.assertions, result);
    const reasons = assertions.filter(({ passed }) => !passed).map((assertion) => assertion.message);
    const unexpected = `expected outcome '${step.expectedOutcome}', got '${outcome}'${message && `: ${message}`}`;
    const failure = outcome === step.expectedOutcome ? reasons.join('; ') : unexpected;
    const status = failure ? StepStatus.Failed : StepStatus.Passed;
    return { status, outcome, message, failure, spans, unbalancedSpans, assertions };
  }

  private evaluate(assertions: readonly ScriptAssertion[], result: InvocationResult): AssertionResult[] {
    const { commandId, source, outcome, message, details = {}, decision } = result;
    const shown = {
      commandId,
      source,
      outcome,
      message,
      details: resolveDetails(details),
      decisionId: decision?.id ?? '',
    };
    return assertions.map((assertion) => {
      const { kind, stateKey, path, op, value: expected } = assertion;
      if (kind === AssertionKind.Result) return evaluateAssertion(assertion, readValuePath(shown, path));
      try {
        return evaluateAssertion(assertion, readValuePath(this.inspector.getState(stateKey), path));
      } catch (error) {
        return { target: `${stateKey}.${path}`, op, expected, passed: false, message: errorToMessage(error) };
      }
    });
  }

  private describeTimeout({ command, timeoutMs }: Pick<ScriptStep, 'command' | 'timeoutMs'>): string {
    const text = `command '${command}' did not finish within ${timeoutMs}ms`;
    let status;
    try {
      status = this.inspector.getState('app.status');
    } catch {
      return text;
    }
    const { modalOpen, modalNames, busyReasons } = status;
    if (!modalOpen) return `${text}. app.status reports busyReasons: ${JSON.stringify(busyReasons)}.`;
    const names =
      Array.isArray(modalNames) && modalNames.length
        ? ` Open dialog(s): ${modalNames.join(', ')} (class names are minified in optimized builds).`
        : '';
    return `${text}. The step timed out with a modal dialog open. In a headless run nothing can answer one, so the flow will never continue: this path opens a raw dialog instead of raising a DecisionGate, and needs migrating before it can be scripted.${names}`;
  }
}

function failed(error: unknown): StepEnding {
  return { status: StepStatus.Failed, failure: errorToMessage(error) };
}

/** The result, or nothing when time is up first; the work itself goes on. */
async function within<T>(ms: number, work: Promise<T>): Promise<T | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<undefined>((resolve) => {
    // Timers hold 24 days; one that is set for longer rings at once.
    timer = setTimeout(() => resolve(undefined), Math.min(ms, 2 ** 31 - 1));
  });
  const first = await Promise.race([work, timeout]);
  clearTimeout(timer);
  return first;
}

/** Only Chromium tells; 0 elsewhere. */
function heapUsedMb(): number {
  const { memory } = performance as { memory?: { usedJSHeapSize: number } };
  return oneDecimal((memory?.usedJSHeapSize ?? 0) / 1_048_576);
}

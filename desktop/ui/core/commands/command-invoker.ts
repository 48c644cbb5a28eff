import { inject, Injectable } from '@angular/core';
import { errorToMessage } from '../../backend/index.ts';
import { currentMessageSeq, messagesSince } from '../log/user-message-log.ts';
import { CommandBus } from './command-bus.ts';
import { InteractionMode, InvocationSource, type Payload, ValidationOutcome } from './command-descriptor.ts';
import type { CommandId } from './command-id.ts';
import { DecisionBroker, type ScopeResult } from './decision-broker.ts';
import type { DecisionGate } from './decision-gate.ts';
import type { CommandPayloads } from './payloads/command-payloads.ts';
import { PerfRecorder, type Span } from './perf-recorder.ts';

/** How a run by name ended. */
export const InvocationOutcome = {
  Proceeded: 'proceeded',
  StoppedEarly: 'stoppedEarly',
  UnknownCommand: 'unknownCommand',
  NotInvocable: 'notInvocable',
  Unavailable: 'unavailable',
  InvalidPayload: 'invalidPayload',
  Threw: 'threw',
  DecisionRequired: 'decisionRequired',
} as const;
export type InvocationOutcome = (typeof InvocationOutcome)[keyof typeof InvocationOutcome];

export interface InvocationResult {
  commandId: string;
  source: InvocationSource;
  /** What the flow reported on its way; read it through `resolveDetails`. */
  details?: Record<string, unknown>;
  outcome: InvocationOutcome;
  /** The question that needs an answer. */
  decision?: DecisionGate;
  message: string;
  spans?: Span[];
  unbalancedSpans?: string[];
}

type Ending = Omit<InvocationResult, 'commandId' | 'source'>;

const sources: readonly string[] = Object.values(InvocationSource);

/** Runs one command for a calling program, with every check that a person's click does without. */
@Injectable({ providedIn: 'root' })
export class CommandInvoker {
  private readonly commandBus = inject(CommandBus);
  private readonly decisionBroker = inject(DecisionBroker);
  private readonly perfRecorder = inject(PerfRecorder);

  /** Never rejects: whatever happens ends up in the result. */
  async invoke(id: string, payload: unknown, source: InvocationSource): Promise<InvocationResult> {
    const { UnknownCommand, NotInvocable, Unavailable, InvalidPayload, Threw } = InvocationOutcome;
    const end = (outcome: InvocationOutcome, message: string) => ({ commandId: id, source, outcome, message });
    try {
      const descriptor = this.commandBus.getDescriptor(id);
      if (!descriptor) {
        const known = this.invocableCommandIds().join(', ') || '(none)';
        return end(UnknownCommand, `No command '${id}'. Available: ${known}`);
      }
      if (!sources.includes(source) || descriptor.agentInvokable === false) {
        return end(NotInvocable, `Command '${id}' is not available to ${source} callers.`);
      }
      if (!descriptor.validate) {
        return end(NotInvocable, `Command '${id}' cannot be invoked by name: it has no payload validator.`);
      }
      if (descriptor.when?.() === false) return end(Unavailable, `Command '${id}' isn't available right now.`);
      const validation = descriptor.validate(payload, source);
      if (validation.outcome === ValidationOutcome.Invalid) return end(InvalidPayload, validation.error);
      return { commandId: id, source, ...(await this.run(descriptor.id, validation.value)) };
    } catch (error) {
      return end(Threw, errorToMessage(error));
    }
  }

  /** Runs commands one after the other, up to the first that doesn't proceed. */
  async runScript(
    steps: readonly { command: string; payload?: unknown }[],
    source: InvocationSource,
  ): Promise<{ completed: boolean; steps: InvocationResult[] }> {
    const results: InvocationResult[] = [];
    for (const { command, payload } of steps) {
      const result = await this.invoke(command, payload, source);
      results.push(result);
      if (result.outcome !== InvocationOutcome.Proceeded) return { completed: false, steps: results };
    }
    return { completed: true, steps: results };
  }

  invocableCommandIds(): string[] {
    return this.commandBus
      .getAll()
      .filter((descriptor) => descriptor.agentInvokable !== false && descriptor.validate)
      .map((descriptor): string => descriptor.id)
      .sort();
  }

  private async run(id: CommandId, payload: Payload): Promise<Ending> {
    const firstMessage = currentMessageSeq();
    const { CallerDecided, PromptUser } = InteractionMode;
    const mode = payload['interaction'] === CallerDecided ? CallerDecided : PromptUser;
    this.decisionBroker.beginScope(mode, payload['answers'] as Record<string, string> | undefined, id);
    this.perfRecorder.beginScope();
    const ending = await this.commandBus.dispatch(id, payload as unknown as CommandPayloads[CommandId]).then(
      (wentAhead) => judge(wentAhead, this.decisionBroker.endScope(), firstMessage),
      (error: unknown): Ending => {
        this.decisionBroker.endScope();
        return { outcome: InvocationOutcome.Threw, message: errorToMessage(error) };
      },
    );
    const { spans, unbalanced } = this.perfRecorder.endScope();
    if (spans.length) ending.spans = spans;
    if (unbalanced.length) ending.unbalancedSpans = unbalanced;
    return ending;
  }
}

/** An answer that could not be used, or a question left open, weighs more than what the flow itself says. */
function judge(wentAhead: boolean, { pending, rejected, details }: ScopeResult, firstMessage: number): Ending {
  const { InvalidPayload, DecisionRequired, Proceeded, StoppedEarly } = InvocationOutcome;
  const reported = Object.keys(details).length ? { details } : {};
  if (rejected) return { ...reported, outcome: InvalidPayload, message: rejected.reason };
  if (pending) {
    const message = `'${pending.id}' needs an answer. Re-dispatch with answers: {'${pending.id}': '<option id>'}.`;
    return { ...reported, outcome: DecisionRequired, decision: pending, message };
  }
  if (wentAhead) return { ...reported, outcome: Proceeded, message: '' };
  const told = messagesSince(firstMessage).map((message) => message.text);
  const message = told.join('; ') || 'The command stopped before completing, without reporting a reason.';
  return { ...reported, outcome: StoppedEarly, message };
}

/** The details of a run as plain values: what is computed on reading is computed, wire records take their object form. */
export function resolveDetails(details: Readonly<Record<string, unknown>>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(details).map(([key, value]) => [key, resolveDetail(value)]));
}

function resolveDetail(value: unknown): unknown {
  if (typeof value === 'function') return (value as () => unknown)();
  if (Array.isArray(value)) return value.map(resolveDetail);
  return isWireRecord(value) ? value.toObject() : value;
}

function isWireRecord(value: unknown): value is { toObject(): unknown } {
  return (
    typeof value === 'object' && value !== null && typeof (value as { toObject?: unknown }).toObject === 'function'
  );
}

import { inject, Injectable, Injector } from '@angular/core';
import { InteractionMode } from './command-descriptor.ts';
import { type DecisionGate, GateDialog } from './decision-gate.ts';

/** What a scope has gathered when it closes. */
export interface ScopeResult {
  /** The first question that found no answer. */
  pending?: DecisionGate;
  /** The latest answer that could not be used. */
  rejected?: { gateId: string; reason: string };
  details: Record<string, unknown>;
}

interface DecisionScope extends ScopeResult {
  /** What was asked for by name. */
  command: string;
  mode: InteractionMode;
  answers: Readonly<Record<string, string>>;
  /** How many further invocations run inside this one. */
  depth: number;
}

/**
 * Gets the questions of flows answered: by the person at the window, or, while a program runs a command that
 * it decides itself, from the answers it sent along. Holds the result details of that run meanwhile.
 */
@Injectable({ providedIn: 'root' })
export class DecisionBroker {
  private readonly injector = inject(Injector);
  private scope: DecisionScope | undefined;

  /** For the command invoker alone, which always calls `endScope` too. */
  beginScope(mode: InteractionMode, answers: Readonly<Record<string, string>> = {}, command = ''): void {
    if (!this.scope) {
      this.scope = { command, mode, answers, depth: 0, details: {} };
      return;
    }
    // Checked at every depth: a caller with answers of its own must never be run under another's.
    if (mode !== InteractionMode.PromptUser || this.scope.mode !== InteractionMode.PromptUser) {
      throw new Error(
        'DecisionBroker: a non-interactive dispatch is already in progress. Await one invocation before starting the next.',
      );
    }
    this.scope.depth++;
  }

  /** Everything the scope gathered, when this closes the outermost one. */
  endScope(): ScopeResult {
    if (!this.scope) return { details: {} };
    if (this.scope.depth > 0) {
      this.scope.depth--;
      return { details: {} };
    }
    const { pending, rejected, details } = this.scope;
    this.scope = undefined;
    return { pending, rejected, details };
  }

  /** Whether a person can be asked. A flow that needs a rich dialog asks this first. */
  isInteractive(): boolean {
    return !this.scope || this.scope.mode === InteractionMode.PromptUser;
  }

  /** The id of the chosen option, or nothing: then the flow stops. */
  async decide(gate: DecisionGate): Promise<string | undefined> {
    if (!this.scope || this.isInteractive()) {
      const chosen = await this.injector.get(GateDialog).choose(gate);
      return gate.options.find((option) => option.id === chosen && option.enabled)?.id;
    }
    const answer = this.scope.answers[gate.id];
    if (answer === undefined) {
      this.scope.pending ??= gate;
      return undefined;
    }
    const reason = whyUnusable(gate, answer);
    if (reason === undefined) return answer;
    this.scope.rejected = { gateId: gate.id, reason };
    return undefined;
  }

  /**
   * Tells the calling program what a flow did. The value may be plain, a wire record, a list, or a function that
   * gives the value when the result is read. Outside a run by name nobody listens, and nothing happens.
   */
  reportDetail(key: string, value: unknown): void {
    if (this.scope) this.scope.details[key] = value;
  }

  /**
   * The same for a command that views also run on the side, such as a refresh: only who asked for that very command
   * hears of it.
   */
  reportDetailOf(command: string, key: string, value: unknown): void {
    if (this.scope?.command === command) this.reportDetail(key, value);
  }

  /** What a flow reported earlier in the same run. */
  getDetail(key: string): unknown {
    return this.scope?.details[key];
  }
}

function whyUnusable(gate: DecisionGate, answer: string): string | undefined {
  const ids = (options: DecisionGate['options']) => options.map((option) => option.id).join(', ');
  const option = gate.options.find(({ id }) => id === answer);
  if (!option) return `'${answer}' is not an option for '${gate.id}'. Available: ${ids(gate.options)}`;
  if (option.enabled) return undefined;
  const enabled = ids(gate.options.filter((other) => other.enabled)) || '(none)';
  return option.disabledReason || `'${answer}' is not available right now. Enabled: ${enabled}`;
}

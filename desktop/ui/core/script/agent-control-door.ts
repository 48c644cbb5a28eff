import { inject, Injectable } from '@angular/core';
import { CommandBus } from '../commands/command-bus.ts';
import { InvocationSource } from '../commands/command-descriptor.ts';
import { CommandInvoker, type InvocationResult, resolveDetails } from '../commands/command-invoker.ts';
import { type StateSnapshot, StateInspector } from '../state/state-inspector.ts';
import { host } from '../system/host.ts';

const PROPERTY = '__orvikAgentControl__';

/** What a program attached over the debugging port finds in the window. */
export interface AgentControlDoor {
  listCommands(): CommandListing[];
  listState(): ReturnType<StateInspector['listState']>;
  invoke(id: string, payload?: unknown): Promise<InvocationResult>;
  runScript(
    steps: readonly { command: string; payload?: unknown }[],
  ): Promise<{ completed: boolean; steps: InvocationResult[] }>;
  getState(key: string): StateSnapshot;
  getAllState(): Record<string, StateSnapshot>;
  waitFor(key: string, predicate: (snapshot: StateSnapshot) => boolean, timeoutMs?: number): Promise<StateSnapshot>;
}

export interface CommandListing {
  id: string;
  title: string;
  category: string;
  description: string;
  payloadSchema: Readonly<Record<string, string>>;
  available: boolean;
}

const resolved = (result: InvocationResult): InvocationResult =>
  result.details ? { ...result, details: resolveDetails(result.details) } : result;

@Injectable({ providedIn: 'root' })
export class AgentControlService {
  private readonly commandBus = inject(CommandBus);
  private readonly commandInvoker = inject(CommandInvoker);
  private readonly inspector = inject(StateInspector);

  /** Opens the door in this window, when the program was started so that others may drive it. */
  install(): void {
    const { env, packaged } = host().boot;
    if (packaged && !env['ORVIK_CDP_PORT']) {
      console.log('[orvik] agent control door not registered (packaged build, no ORVIK_CDP_PORT)');
      return;
    }
    (globalThis as Record<string, unknown>)[PROPERTY] = this.door();
    console.log(`[orvik] agent control door registered on window.${PROPERTY}`);
  }

  private door(): AgentControlDoor {
    const { commandBus, commandInvoker, inspector } = this;
    return {
      listCommands: () =>
        commandBus.getAll().map((descriptor) => {
          const { id, title, category, description, payloadSchema } = descriptor;
          return { id, title, category, description, payloadSchema, available: descriptor.when?.() ?? true };
        }),
      listState: () => inspector.listState(),
      invoke: async (id, payload) => resolved(await commandInvoker.invoke(id, payload, InvocationSource.Cdp)),
      runScript: async (script) => {
        const { completed, steps } = await commandInvoker.runScript(script, InvocationSource.Cdp);
        return { completed, steps: steps.map(resolved) };
      },
      getState: (key) => inspector.getState(key),
      getAllState: () => inspector.getAllState(),
      waitFor: (key, predicate, timeoutMs) => inspector.waitFor(key, predicate, timeoutMs),
    };
  }
}

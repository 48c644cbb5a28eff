import { Injectable, InjectionToken, type Provider, type Type } from '@angular/core';
import type { CommandDescriptor, CommandHandler } from './command-descriptor.ts';
import { CommandId } from './command-id.ts';
import type { CommandPayloads } from './payloads/command-payloads.ts';

/** A service that owns commands and registers them when the window starts. */
export interface CommandContributor {
  registerCommands(commandBus: CommandBus): void;
}

export const COMMAND_CONTRIBUTORS = new InjectionToken<readonly CommandContributor[]>('COMMAND_CONTRIBUTORS');

/** Adds a service to the contributors. */
export function provideCommandContributor(service: Type<CommandContributor>): Provider {
  return { provide: COMMAND_CONTRIBUTORS, useExisting: service, multi: true };
}

/**
 * The window's one registry of commands. It stores and runs: whether a command may run and with what
 * payload is checked for callers by name only, by the invoker.
 */
@Injectable({ providedIn: 'root' })
export class CommandBus {
  private readonly commands = new Map<string, { descriptor: CommandDescriptor; handler: CommandHandler }>();

  register(descriptor: CommandDescriptor, handler: CommandHandler): void {
    if (this.commands.has(descriptor.id)) {
      throw new Error(`CommandBus: command '${descriptor.id}' is already registered.`);
    }
    this.commands.set(descriptor.id, { descriptor: { agentInvokable: true, ...descriptor }, handler });
  }

  /** Resolves true when the operation went ahead, false when it stopped. */
  async dispatch<C extends CommandId>(id: C, payload: CommandPayloads[C]): Promise<boolean> {
    const command = this.commands.get(id);
    if (!command) throw new Error(`CommandBus: no handler registered for command '${id}'.`);
    return command.handler(payload);
  }

  /** In the order of `CommandId`, whichever area registered first. */
  getAll(): CommandDescriptor[] {
    return Object.values(CommandId).flatMap((id) => this.getDescriptor(id) ?? []);
  }

  /** Takes any text: a calling program may ask for an id that does not exist. */
  getDescriptor(id: string): CommandDescriptor | undefined {
    return this.commands.get(id)?.descriptor;
  }
}

import { inject, Injectable } from '@angular/core';
import type { CommandBus, CommandContributor } from '../../core/index.ts';
import { IntegrationFlows } from './integration-flows.ts';
import { InterchangesFlow } from './interchanges-flow.ts';
import { integrationCommands, streamViewCommands, switchCommands } from './stream-commands.ts';
import { StreamRefreshFlows } from './stream-refresh-flows.ts';
import { SwitchFlow } from './switch-flow.ts';

/** Brings the commands of streams. */
@Injectable({ providedIn: 'root' })
export class StreamsUIFlowService implements CommandContributor {
  private readonly refresh = inject(StreamRefreshFlows);
  private readonly commands = [
    ...streamViewCommands(this.refresh, inject(InterchangesFlow)),
    ...switchCommands(inject(SwitchFlow)),
    ...integrationCommands(inject(IntegrationFlows), this.refresh),
  ];

  registerCommands(commandBus: CommandBus): void {
    for (const [descriptor, handler] of this.commands) commandBus.register(descriptor, handler);
  }
}

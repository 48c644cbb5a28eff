import { inject, Injectable } from '@angular/core';
import type { CommandBus, CommandContributor } from '../../core/index.ts';
import { claimCommands, releaseCommands } from './claim-commands.ts';
import { ClaimFlows } from './claim-flows.ts';
import { refreshCommands } from './refresh-commands.ts';
import { RefreshFlows } from './refresh-flows.ts';
import { ReleaseFlows } from './release-flows.ts';

/** Brings the commands that deal with single files on the server. */
@Injectable({ providedIn: 'root' })
export class XQFilesUIFlowService implements CommandContributor {
  private readonly commands = [
    ...claimCommands(inject(ClaimFlows)),
    ...releaseCommands(inject(ReleaseFlows)),
    ...refreshCommands(inject(RefreshFlows)),
  ];

  registerCommands(commandBus: CommandBus): void {
    for (const [descriptor, handler] of this.commands) commandBus.register(descriptor, handler);
  }
}

import type { Provider } from '@angular/core';
import { provideCommandContributor, provideStateContributor } from '../core/index.ts';
import { ConnectionStateContributor } from './connection-state.ts';
import { ServersStateContributor } from './servers/servers-state.ts';
import { LoginUIFlowService } from './sign-in/login-ui-flow.service.ts';

/** Signing in, and what is known of servers. */
export const provideConnection = (): Provider => [
  provideCommandContributor(LoginUIFlowService),
  provideStateContributor(ConnectionStateContributor),
  provideStateContributor(ServersStateContributor),
];

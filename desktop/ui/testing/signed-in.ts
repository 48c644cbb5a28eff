import { TestBed } from '@angular/core/testing';
import { ConnectionService } from '../connection/index.ts';
import { ConnectionState } from '../core/index.ts';
import type { HeldBackEnd } from './held-back-end.ts';

/** Connects a folder through a back end that agrees with everything; afterwards nothing counts as asked. */
export async function signIn(backEnd: HeldBackEnd, workdir: string): Promise<void> {
  const connected = TestBed.inject(ConnectionService).initConnection(workdir);
  await backEnd.letEnd(connected);
  expect((await connected).getConnectionState()).toBe(ConnectionState.ConnectedAndAuthenticated);
  backEnd.asked.length = 0;
}

import {
  ProtoCmdListChangelistsPending,
  ProtoCmdListChangelistsSubmitted,
  ProtoDetailedChange,
  ProtoXQChangesResponse,
} from '../../../desktop/ui/schema/index.ts';
import { Failure } from '../../failure.ts';
import { fill } from '../../fill.ts';
import { settingsFor, type Given } from '../../settings.ts';
import { inClient, type ClientSession } from '../session.ts';

// Servers hold no files yet, so a client workspace has the default changelist, which is always there, and no other.

function defaultChange({ client, user }: ClientSession): ProtoDetailedChange {
  const changelist = fill(new ProtoXQChangesResponse(), {
    change: 'default',
    changetype: 'public',
    client: client.name,
    user,
    status: 'pending',
  });
  return fill(new ProtoDetailedChange(), { changelist });
}

export function listPending(input: Given): ProtoCmdListChangelistsPending {
  return fill(new ProtoCmdListChangelistsPending(), { changes: [defaultChange(inClient(settingsFor(input)))] });
}

export function listSubmitted(input: Given): ProtoCmdListChangelistsSubmitted {
  inClient(settingsFor(input));
  return new ProtoCmdListChangelistsSubmitted();
}

export function describeChange(input: Given & { changelist: string }): ProtoDetailedChange {
  const session = inClient(settingsFor(input));
  checkChange(input.changelist);
  return defaultChange(session);
}

/** Refuses every changelist that the server doesn't have. */
export function checkChange(change = 'default'): void {
  if (change === 'default') return;
  if (!/^\d+$/.test(change)) throw new Failure('changelistNumberWrong', `"${change}" is no changelist number.`);
  throw new Failure('changelistUnknown', `There is no changelist ${change} on this server.`);
}

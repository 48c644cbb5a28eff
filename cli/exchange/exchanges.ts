import { ProtoCmdListConflictsLocal, ProtoCmdListExchanges } from '../../desktop/ui/schema/index.ts';
import { openStore } from '../store/state.ts';

// What passes between the versions of a workspace and the changelists of its server. Until files can be submitted and
// synced, no version belongs to a changelist, and none is in the way of one.

export function listExchanges({ workdir }: { workdir: string }): ProtoCmdListExchanges {
  openStore(workdir);
  return new ProtoCmdListExchanges();
}

export function listLocalConflicts({ workdir }: { workdir: string }): ProtoCmdListConflictsLocal {
  openStore(workdir);
  return new ProtoCmdListConflictsLocal();
}

import { command, CommandId, type RegisteredCommand } from '../../core/index.ts';
import type { ClaimFlows } from './claim-flows.ts';
import type { ReleaseFlows } from './release-flows.ts';

const category = 'Files';

export const claimCommands = (claims: ClaimFlows): RegisteredCommand[] => [
  command({
    id: CommandId.FilesCheckout,
    title: 'Check Out Files',
    category,
    description:
      'Makes files writable and tells others you are working on them. May ask how to handle files that are behind head, and whether to also lock them.',
    run: (payload) => claims.checkoutUIFlow(payload.workdir, payload.paths, payload.changelist),
  }),
  command({
    id: CommandId.FilesLock,
    title: 'Lock Files',
    category,
    description:
      'Locks files so nobody else can submit changes to them until you submit or unlock. Checks out anything not already open first, since a lock needs an open file. Asks the user to confirm.',
    run: (payload) => claims.optimisticLockUIFlow(payload.workdir, payload.paths),
  }),
];

export const releaseCommands = (releases: ReleaseFlows): RegisteredCommand[] => [
  command({
    id: CommandId.FilesRelease,
    title: 'Free Files…',
    category,
    description:
      'Gives up your claim on files so others can work on them. Asks whether to keep your local changes or revert them to the server revision — reverting cannot be undone.',
    run: (payload) => releases.releaseUIFlow(payload.workdir, payload.paths),
  }),
  command({
    id: CommandId.FilesUnlock,
    title: 'Unlock Files…',
    category,
    description:
      'Releases your locks so others can submit changes. Nothing is lost and the lock can be retaken. An exclusively-locked selection is handed to the Free flow instead, since unlocking one without deciding what happens to the changes is not meaningful.',
    run: (payload) => releases.unlockUIFlow(payload.workdir, payload.paths),
  }),
];

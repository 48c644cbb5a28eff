import { Failure } from '../failure.ts';
import type { Command } from '../grammar.ts';
import type { LostListing } from '../store/contents/tree.ts';
import { changelistCommands } from './changelists.ts';
import { conflictCommands } from './conflicts.ts';
import { experimentCommands } from './experiments.ts';
import { fileCommands } from './files.ts';
import { generalCommands } from './general.ts';
import { reviewCommands } from './reviews.ts';
import { serverCommands } from './server.ts';
import { sessionCommands } from './session.ts';
import { shelfCommands } from './shelves.ts';
import { rewriteGiven } from './agreement.ts';
import { storeCommands } from './store.ts';
import { streamCommands } from './streams.ts';
import { syncCommands } from './sync.ts';

const all: readonly Command[] = [
  ...generalCommands,
  ...storeCommands,
  ...experimentCommands,
  ...sessionCommands,
  ...serverCommands,
  ...fileCommands,
  ...changelistCommands,
  ...syncCommands,
  ...conflictCommands,
  ...shelfCommands,
  ...streamCommands,
  ...reviewCommands,
];

/** Lets a command that can't go on without a lost part of the version store say which version that is. */
const explaining = (command: Command): Command => ({
  ...command,
  run: async (input: never, report) => {
    try {
      return await command.run(input, report);
    } catch (error) {
      if (!(error instanceof Failure && 'listing' in error)) throw error;
      await rewriteGiven(input);
      throw (await import('../store/lost-listing.ts')).explainLoss(input, error as LostListing);
    }
  },
});

export const commands = all.map(explaining);

import type { Command } from '../grammar.ts';
import { changelistCommands } from './changelists.ts';
import { conflictCommands } from './conflicts.ts';
import { experimentCommands } from './experiments.ts';
import { fileCommands } from './files.ts';
import { generalCommands } from './general.ts';
import { reviewCommands } from './reviews.ts';
import { serverCommands } from './server.ts';
import { sessionCommands } from './session.ts';
import { shelfCommands } from './shelves.ts';
import { storeCommands } from './store.ts';
import { streamCommands } from './streams.ts';
import { syncCommands } from './sync.ts';

export const commands: readonly Command[] = [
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

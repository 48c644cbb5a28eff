import type { Command } from '../grammar.ts';
import { changesCommands } from './changes.ts';
import { experimentCommands } from './experiments.ts';
import { generalCommands } from './general.ts';
import { serverCommands } from './server.ts';
import { sessionCommands } from './session.ts';
import { storeCommands } from './store.ts';

export const commands: readonly Command[] = [
  ...generalCommands,
  ...storeCommands,
  ...experimentCommands,
  ...sessionCommands,
  ...serverCommands,
  ...changesCommands,
];

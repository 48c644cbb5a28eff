import { command } from '../grammar.ts';
import { later } from './not-yet.ts';

const conflicts = () => import('../server/replies/conflicts.ts');
const exchange = () => import('../exchange/exchanges.ts');

export const conflictCommands = [
  command({
    words: 'list conflicts xq',
    help: 'Lists the files that wait for a resolve.',
    options: { cl: { value: 'CHANGELIST', help: 'Only files of this changelist.' } },
    run: async (input) => (await conflicts()).listServerConflicts(input),
  }),
  command({
    words: 'list conflicts local',
    help: 'Lists the local changes that are in the way of a sync.',
    run: async (input) => (await exchange()).listLocalConflicts(input),
  }),
  ...later('resolve files', 'resolve xq', 'resolve local'),
];

import { command } from '../grammar.ts';

const conflicts = () => import('../server/replies/conflicts.ts');
const local = () => import('../exchange/local-conflicts.ts');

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
    run: async (input) => (await local()).listLocalConflicts(input),
  }),
  command({
    words: 'resolve local',
    help: 'Chooses the side to keep of files that are in the way of a sync.',
    names: { kind: 'one', version: 'one', changelist: 'one', hash: 'one', files: 'some' },
    options: { mine: { help: 'Keep what lies here.' }, theirs: { help: 'Keep what the server has.' } },
    run: async (input) => (await local()).resolveLocal(input),
  }),
  command({
    words: 'resolve xq',
    help: 'Settles files that wait for a resolve. Without a side, the changes of both are put together.',
    names: { files: 'some' },
    options: { mine: { help: 'Keep what lies here.' }, theirs: { help: 'Keep what the server has.' } },
    run: async (input) => (await import('../exchange/resolve.ts')).resolveFiles(input),
  }),
];

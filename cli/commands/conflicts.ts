import { command } from '../grammar.ts';

const conflicts = () => import('../server/replies/conflicts.ts');
const local = () => import('../exchange/local-conflicts.ts');

export const conflictCommands = [
  command({
    words: 'list conflicts xq',
    help: 'Lists the files that need resolving.',
    options: { cl: { value: 'CHANGELIST', help: 'Only files of this changelist.' } },
    run: async (input) => (await conflicts()).listServerConflicts(input),
  }),
  command({
    words: 'list conflicts local',
    help: 'Lists the local changes that block a sync.',
    run: async (input) => (await local()).listLocalConflicts(input),
  }),
  command({
    words: 'resolve local',
    help: 'Chooses which side to keep of files that block a sync.',
    names: { kind: 'one', version: 'one', changelist: 'one', hash: 'one', files: 'some' },
    options: { mine: { help: 'Keep the local file.' }, theirs: { help: "Keep the server's file." } },
    run: async (input) => (await local()).resolveLocal(input),
  }),
  command({
    words: 'resolve xq',
    help: 'Resolves files. If no side is given, the changes of both are merged.',
    names: { files: 'some' },
    options: { mine: { help: 'Keep the local file.' }, theirs: { help: "Keep the server's file." } },
    run: async (input) => (await import('../exchange/resolve.ts')).resolveFiles(input),
  }),
];

import { command } from '../grammar.ts';

const changelists = () => import('../server/replies/changelists.ts');

const limitFiles = { value: 'N', help: 'At most so many files for each changelist.' } as const;
const description = { value: 'TEXT', help: 'What it is about.' } as const;

export const changelistCommands = [
  command({
    words: 'list changelists pending',
    help: 'Lists the pending changelists of the client workspace.',
    options: { 'limit-files': limitFiles },
    run: async (input) => (await changelists()).listPending(input),
  }),
  command({
    words: 'list changelists submitted',
    help: 'Lists the submitted changelists, newest first.',
    options: {
      from: { value: 'CHANGELIST', help: 'Begins at this changelist.' },
      limit: { value: 'N', help: 'At most so many.' },
    },
    run: async (input) => (await changelists()).listSubmitted(input),
  }),
  command({
    words: 'describe changelist',
    help: 'Describes a changelist and its files.',
    names: { changelist: 'one' },
    options: { 'limit-files': limitFiles },
    run: async (input) => (await changelists()).describeChangelist(input),
  }),
  command({
    words: 'create changelist',
    help: 'Makes a new pending changelist without files.',
    options: { description, empty: { help: 'Accepted for the client: a new changelist is always empty.' } },
    run: async (input) => (await changelists()).createChangelist(input),
  }),
  command({
    words: 'update changelist',
    help: 'Moves open files into a pending changelist, or changes its description.',
    names: { changelist: 'one' },
    options: { add: { value: 'FILE', many: true, help: 'An open file to move there.' }, description },
    run: async (input) => (await changelists()).updateChangelist(input),
  }),
  command({
    words: 'remove changelist',
    help: 'Deletes pending changelists that have no files.',
    names: { changelists: 'some' },
    run: async (input) => (await changelists()).removeChangelists(input),
  }),
];

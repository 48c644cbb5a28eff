import { command } from '../grammar.ts';

const changelists = () => import('../server/replies/changelists.ts');

export const limitFiles = { value: 'N', help: 'The most files to list for each changelist.' } as const;
const description = { value: 'TEXT', help: 'A description.' } as const;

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
      from: { value: 'CHANGELIST', help: 'Starts at this changelist.' },
      limit: { value: 'N', help: 'The most to list.' },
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
    options: { description, empty: { help: 'Has no effect: a new changelist is always empty.' } },
    run: async (input) => (await changelists()).createChangelist(input),
  }),
  command({
    words: 'update changelist',
    help: 'Moves open files into a pending changelist, or changes its description.',
    names: { changelist: 'one' },
    options: { add: { value: 'FILE', many: true, help: 'An open file to move into it.' }, description },
    run: async (input) => (await changelists()).updateChangelist(input),
  }),
  command({
    words: 'remove changelist',
    help: 'Deletes pending changelists that have no files.',
    names: { changelists: 'some' },
    run: async (input) => (await changelists()).removeChangelists(input),
  }),
  command({
    words: 'submit cl',
    help: 'Submits a changelist, the default one if no number is given.',
    names: { changelist: 'optional' },
    options: {
      description: { value: 'TEXT', help: 'The description of the default changelist.' },
      squash: { help: 'Also removes all versions but the current one.' },
      'file-count': { value: 'N', help: 'Has no effect: the files are counted anyway.' },
    },
    streams: true,
    run: async (input, report) => (await import('../exchange/submit.ts')).submitChangelist(input, report),
  }),
];

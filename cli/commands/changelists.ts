import { command } from '../grammar.ts';
import { later } from './not-yet.ts';

const changes = () => import('../server/replies/changes.ts');

const limitFiles = { value: 'N', help: 'At most so many files for each changelist.' } as const;

export const changelistCommands = [
  command({
    words: 'list changelists pending',
    help: 'Lists the pending changelists of the client workspace.',
    options: { 'limit-files': limitFiles },
    run: async (input) => (await changes()).listPending(input),
  }),
  command({
    words: 'list changelists submitted',
    help: 'Lists the submitted changelists, newest first.',
    options: {
      from: { value: 'CHANGELIST', help: 'Begins at this changelist.' },
      limit: { value: 'N', help: 'At most so many.' },
    },
    run: async (input) => (await changes()).listSubmitted(input),
  }),
  command({
    words: 'describe changelist',
    help: 'Describes a changelist and its files.',
    names: { changelist: 'one' },
    options: { 'limit-files': limitFiles },
    run: async (input) => (await changes()).describeChange(input),
  }),
  ...later('make changelists', 'create changelist'),
  ...later('remove changelists', 'remove changelist'),
  ...later('change changelists', 'update changelist'),
];

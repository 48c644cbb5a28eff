import { command } from '../grammar.ts';

const replies = () => import('../server/replies/shelves.ts');

const stream = {
  stream: { value: 'STREAM', help: 'The stream from which the files were shelved.' },
  'no-auto-stream': { help: 'Leaves files of other streams alone.' },
} as const;

export const shelfCommands = [
  command({
    words: 'list changelists shelved',
    help: 'Lists the shelved changelists, newest first.',
    options: {
      max: { value: 'N', help: 'At most so many.' },
      'root-only': { help: 'Only those with files of the depot that this workspace shows.' },
      'cross-workspace-mine': { help: 'Also your own from other workspaces.' },
      'exclude-bots': { help: 'None that a program has made: on this server, all are from people.' },
    },
    run: async (input) => (await replies()).listShelved(input),
  }),
  command({
    words: 'shelve',
    help: 'Keeps open files with their changelist on the server, for later or for others.',
    names: { changelist: 'one', files: 'any' },
    options: { replace: { help: 'Replaces what is shelved there.' } },
    run: async (input) => (await import('../exchange/shelve.ts')).shelve(input),
  }),
  command({
    words: 'unshelve',
    help: 'Opens shelved files. A file that is open here stays as it is and can be resolved.',
    names: { changelist: 'one', files: 'any' },
    options: {
      force: { help: 'Accepted for the client: no work here is ever overwritten.' },
      into: { value: 'CHANGELIST', help: 'Opens them in this pending changelist.' },
      ...stream,
      experiment: {
        value: 'NAME',
        help: 'Puts them into a new experiment; without a name, named after the changelist.',
      },
      preview: { help: 'Only say which files would come, and whether they can.' },
    },
    async run(input) {
      if (input.experiment === undefined) return (await import('../exchange/unshelve.ts')).unshelve(input);
      const { unshelveToExperiment } = await import('../exchange/experiment-shelf.ts');
      return unshelveToExperiment({ ...input, experiment: input.experiment });
    },
  }),
  command({
    words: 'remove shelve',
    help: 'Deletes the shelved files of a changelist.',
    names: { changelist: 'one' },
    run: async (input) => (await replies()).removeShelf(input),
  }),
  command({
    words: 'submit shelved',
    help: 'Submits the shelved files of a changelist as they are.',
    names: { changelist: 'one' },
    run: async (input) => (await replies()).submitShelf(input),
  }),
];

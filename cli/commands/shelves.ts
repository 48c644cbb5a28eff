import type { Chosen } from '../exchange/unshelve.ts';
import { command } from '../grammar.ts';
import { placing } from './agreement.ts';

const replies = () => import('../server/replies/shelves.ts');

const stream = {
  stream: { value: 'STREAM', help: 'The stream from which the files were shelved.' },
  'no-auto-stream': { help: 'Leaves files of other streams alone.' },
} as const;

const unshelveToExperiment = placing(async (input: Chosen & { experiment: string }) =>
  (await import('../exchange/experiment-shelf.ts')).unshelveToExperiment(input),
);

export const shelfCommands = [
  command({
    words: 'list changelists shelved',
    help: 'Lists the shelved changelists, newest first.',
    options: {
      max: { value: 'N', help: 'The most to list.' },
      'root-only': { help: "Only those with files from this workspace's depot." },
      'cross-workspace-mine': { help: 'Also your own from other workspaces.' },
      'exclude-bots': { help: 'Leaves out those made by programs. This server has none.' },
    },
    run: async (input) => (await replies()).listShelved(input),
  }),
  command({
    words: 'shelve',
    help: 'Stores open files on the server with their changelist, for later or for others.',
    names: { changelist: 'one', files: 'any' },
    options: { replace: { help: 'Replaces what is shelved there.' } },
    run: async (input) => (await import('../exchange/shelve.ts')).shelve(input),
  }),
  command({
    words: 'unshelve',
    help: 'Opens shelved files. Files that are already open here stay as they are and can be resolved.',
    names: { changelist: 'one', files: 'any' },
    options: {
      force: { help: 'Has no effect: local work is never overwritten.' },
      into: { value: 'CHANGELIST', help: 'Opens them in this pending changelist.' },
      ...stream,
      experiment: {
        value: 'NAME',
        help: 'Puts them into a new experiment, named after the changelist unless a name is given.',
      },
      preview: { help: 'Only show which files would be unshelved, and whether that is possible.' },
    },
    async run(input) {
      if (input.experiment === undefined) return (await import('../exchange/unshelve.ts')).unshelve(input);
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

import { command } from '../grammar.ts';
import { later } from './not-yet.ts';

const shelves = () => import('../server/replies/shelves.ts');

export const shelfCommands = [
  command({
    words: 'list changelists shelved',
    help: 'Lists the shelved changelists.',
    options: {
      max: { value: 'N', help: 'At most so many.' },
      'root-only': { help: 'Only those with files of this workspace.' },
      'cross-workspace-mine': { help: 'Also your own from other workspaces.' },
      'exclude-bots': { help: 'None that a program has made.' },
    },
    run: async (input) => (await shelves()).listShelved(input),
  }),
  ...later('shelve files', 'shelve'),
  ...later('unshelve files', 'unshelve'),
  ...later('remove shelved files', 'remove shelve'),
  ...later('take submits', 'submit shelved'),
];

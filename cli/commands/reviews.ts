import { command, connection } from '../grammar.ts';

const reviews = () => import('../server/replies/reviews.ts');

export const reviewCommands = [
  command({
    words: 'describe review',
    help: 'Shows the state of the review of a changelist.',
    names: { changelist: 'one' },
    options: connection,
    run: async (input) => (await reviews()).describeReview(input),
  }),
  command({
    words: 'create review',
    help: 'Requests a review of a changelist.',
    names: { changelist: 'one' },
    options: connection,
    run: async (input) => (await reviews()).createReview(input),
  }),
];

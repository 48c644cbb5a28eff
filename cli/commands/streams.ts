import { command, connection } from '../grammar.ts';
import { later } from './not-yet.ts';

const streams = () => import('../server/replies/streams.ts');

export const streamCommands = [
  command({
    words: 'describe stream',
    help: 'Describes streams and their paths.',
    names: { streams: 'some' },
    options: connection,
    run: async (input) => (await streams()).describeStreams(input),
  }),
  command({
    words: 'describe stream-status',
    help: 'Tells what flows between a stream and its parent, and whether changes wait.',
    names: { stream: 'one' },
    options: { interchanges: { help: 'Also lists the changelists that wait.' }, ...connection },
    run: async (input) => (await streams()).describeStreamStatus(input),
  }),
  ...later('copy streams', 'copy stream'),
  ...later('merge streams', 'merge stream'),
  ...later('switch streams', 'switch stream'),
];

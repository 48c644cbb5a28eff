import { command, connection } from '../grammar.ts';

const streams = () => import('../server/replies/streams.ts');
const integrate = () => import('../exchange/integrate.ts');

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
  command({
    words: 'merge stream',
    help: 'Merges what waits in the parent stream, or in a named neighbour, into the files of the workspace.',
    names: { source: 'optional' },
    streams: true,
    run: async (input, report) => (await integrate()).mergeStream(input, report),
  }),
  command({
    words: 'copy stream',
    help: 'Makes the files of the workspace as those of the parent stream are, or of a named neighbour.',
    names: { source: 'optional' },
    options: { preview: { help: 'Changes nothing, and tells what would change.' }, ...connection },
    run: async (input) => (await integrate()).copyStream(input),
  }),
  command({
    words: 'switch stream',
    help: 'Has the client workspace show another stream. A sync brings its files then.',
    names: { stream: 'one' },
    options: { preview: { help: 'Only say whether it can.' }, ...connection },
    run: async (input) => (await streams()).switchStream(input),
  }),
];

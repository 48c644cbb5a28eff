import { command, connection } from '../grammar.ts';
import { believing } from './agreement.ts';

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
    help: 'Shows how changes flow between a stream and its parent, and whether any are waiting.',
    names: { stream: 'one' },
    options: { interchanges: { help: 'Also lists the waiting changelists.' }, ...connection },
    run: async (input) => (await streams()).describeStreamStatus(input),
  }),
  command({
    words: 'merge stream',
    help: 'Merges waiting changes from the parent stream, or from the named one, into the workspace.',
    names: { source: 'optional' },
    options: {},
    streams: true,
    run: async (input, report) => (await integrate()).mergeStream(input, report),
  }),
  command({
    words: 'copy stream',
    help: 'Makes the workspace match the parent stream, or the named one.',
    names: { source: 'optional' },
    options: { preview: { help: 'Changes nothing, only shows what would change.' }, ...connection },
    run: async (input) => (await integrate()).copyStream(input),
  }),
  command({
    words: 'switch stream',
    help: 'Switches the client workspace to another stream. Sync afterwards to get its files.',
    names: { stream: 'one' },
    options: { preview: { help: 'Only check whether it is possible.' }, ...connection },
    run: believing(async (input) => (await streams()).switchStream(input)),
  }),
];

import { command, connection } from '../grammar.ts';

const info = () => import('../server/replies/info.ts');
const clients = () => import('../server/replies/clients.ts');
const streams = () => import('../server/replies/streams.ts');

export const serverCommands = [
  command({
    words: 'setup server',
    help: 'Makes a server on this machine, or changes one. ADDRESS is localhost:PORT, ssl:localhost:PORT or a folder.',
    names: { address: 'one' },
    options: {
      from: {
        value: 'FILE',
        help: 'A JSON file with any of: unicode, fingerprint, users, depots, streams, exclusive, properties, files, reviews.',
      },
    },
    run: async (input) => (await import('../server/replies/setup.ts')).setupServer(input),
  }),
  command({
    words: 'describe info',
    help: 'Describes the server and the client workspace of a folder.',
    options: {
      extensive: { help: 'Describes the server alone; the folder needs no client workspace.' },
      ...connection,
    },
    run: async (input) => (await info()).describeInfo(input),
  }),
  command({
    words: 'list properties',
    help: 'Lists the properties of the server, or the one that is named.',
    names: { name: 'optional' },
    options: connection,
    run: async (input) => (await info()).listProperties(input),
  }),
  command({
    words: 'create client',
    help: 'Makes a client workspace: a folder that shows a part of the server.',
    names: { name: 'one', root: 'one' },
    options: {
      stream: { value: 'STREAM', help: 'The stream to show, as in //depot/main.' },
      template: { value: 'CLIENT', help: 'A client workspace that shows the same part of the server.' },
      'create-xqconfig': { help: 'Also writes the settings file of the folder.' },
      clobber: { help: 'Lets a sync replace files that are writable but not checked out.' },
      setroot: { help: 'Moves a client workspace that exists already to this folder.' },
      ...connection,
    },
    run: async (input) => (await clients()).createClient(input),
  }),
  command({
    words: 'list clients',
    help: 'Lists the client workspaces of the server.',
    options: {
      exists: { help: 'Only those whose folder exists on this machine.' },
      hostname: { value: 'HOST', help: 'Only those of this machine.' },
      username: { value: 'USER', help: 'Only those of this user.' },
      filter: { value: 'TEXT', help: 'Only those whose name holds this text.' },
      ...connection,
    },
    run: async (input) => (await clients()).listClients(input),
  }),
  command({
    words: 'list depots',
    help: 'Lists the depots of the server.',
    options: { type: { value: 'TYPE', help: 'Only those of this type: stream or local.' }, ...connection },
    run: async (input) => (await streams()).listDepots(input),
  }),
  command({
    words: 'list streams',
    help: 'Lists the streams of the server.',
    options: {
      filter: {
        value: 'FILTER',
        help: '"Stream~=//DEPOT" for those of a depot, "Parent=STREAM" for those below a stream.',
      },
      limit: { value: 'N', help: 'At most so many; 0 for all.' },
      ...connection,
    },
    run: async (input) => (await streams()).listStreams(input),
  }),
];

import { command, connection } from '../grammar.ts';
import { later } from './not-yet.ts';

const files = () => import('../server/replies/files.ts');

export const fileCommands = [
  command({
    words: 'describe fstat',
    help: 'Tells what the server and the client workspace know of files.',
    names: { patterns: 'some' },
    options: {
      rev: { value: 'REVISION', help: 'The files at this revision.' },
      shelved: { value: 'CHANGELIST', help: 'The files as shelved in this changelist.' },
      limit: { value: 'N', help: 'At most so many files.' },
      open: { help: 'Only files that are checked out here.' },
      'outdated-open': { help: 'Only those of them that have newer revisions.' },
      synced: { help: 'Only files that the client workspace has.' },
      dir: { help: 'Takes every pattern for a folder.' },
      raw: { help: 'Leaves the answer of the server as it is.' },
      ...connection,
    },
    run: async (input) => (await files()).describeFiles(input),
  }),
  command({
    words: 'list xqdirs',
    help: 'Lists the folders that the server has directly in a folder.',
    names: { pattern: 'one' },
    options: connection,
    run: async (input) => (await files()).listFolders(input),
  }),
  command({
    words: 'print',
    help: 'Writes a revision of a file to a file of its own.',
    names: { file: 'one' },
    options: {
      temp: { help: 'Writes it into a new temporary folder.' },
      output: { value: 'PATH', help: 'Writes it there.' },
      shelved: { value: 'CHANGELIST', help: 'The file as shelved in this changelist.' },
      rev: { value: 'REVISION', help: 'This revision instead of the newest one.' },
    },
    run: async (input) => (await files()).printFile(input),
  }),
  ...later('check out files', 'checkout'),
  ...later('open files for delete', 'delete'),
  ...later('revert files', 'revert'),
  ...later('lock files', 'create lock'),
  ...later('unlock files', 'remove lock'),
];

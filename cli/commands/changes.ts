import { Failure } from '../failure.ts';
import { command, connection } from '../grammar.ts';

const changes = () => import('../server/replies/changes.ts');
const files = () => import('../server/replies/files.ts');
const exchange = () => import('../exchange.ts');

const limitFiles = { value: 'N', help: 'At most so many files for each changelist.' } as const;

function notYet(what: string): never {
  throw new Failure('refused', `Orvik's own server can't ${what} yet.`);
}

// Their argument lists are known and taken, so that whoever sends one hears the reason.
const later = Object.entries({
  checkout: 'check out files',
  delete: 'open files for delete',
  revert: 'revert files',
  'create lock': 'lock files',
  'remove lock': 'unlock files',
  print: 'print revisions of files',
  'reconcile files': 'reconcile files',
  'reconcile included': 'reconcile files',
  'reconcile version': 'reconcile versions',
  'reconcile attributes': 'reconcile attributes',
  'create changelist': 'make changelists',
  'remove changelist': 'remove changelists',
  'update changelist': 'change changelists',
  'submit cl': 'take submits',
  'submit shelved': 'take submits',
  shelve: 'shelve files',
  unshelve: 'unshelve files',
  'remove shelve': 'remove shelved files',
  'resolve xq': 'resolve files',
  'resolve local': 'resolve files',
  'copy stream': 'copy streams',
  'merge stream': 'merge streams',
  'switch stream': 'switch streams',
  'describe review': 'hold code reviews',
  'create review': 'hold code reviews',
}).map(([words, what]) =>
  command({
    words,
    help: `Orvik's own server can't ${what} yet.`,
    hidden: true,
    names: { arguments: 'any' },
    streams: true,
    run: () => notYet(what),
  }),
);

export const changesCommands = [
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
    words: 'list changelists shelved',
    help: 'Lists the shelved changelists.',
    options: {
      max: { value: 'N', help: 'At most so many.' },
      'root-only': { help: 'Only those with files of this workspace.' },
      'cross-workspace-mine': { help: 'Also your own from other workspaces.' },
      'exclude-bots': { help: 'None that a program has made.' },
    },
    run: async (input) => (await changes()).listShelved(input),
  }),
  command({
    words: 'describe changelist',
    help: 'Describes a changelist and its files.',
    names: { changelist: 'one' },
    options: { 'limit-files': limitFiles },
    run: async (input) => (await changes()).describeChange(input),
  }),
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
    words: 'list conflicts xq',
    help: 'Lists the files that wait for a resolve.',
    options: { cl: { value: 'CHANGELIST', help: 'Only files of this changelist.' } },
    run: async (input) => (await changes()).listServerConflicts(input),
  }),
  command({
    words: 'list conflicts local',
    help: 'Lists the local changes that are in the way of a sync.',
    run: async (input) => (await exchange()).listLocalConflicts(input),
  }),
  command({
    words: 'list exchanges',
    help: 'Lists which versions belong to which changelists.',
    run: async (input) => (await exchange()).listExchanges(input),
  }),
  command({
    words: 'sync changelist',
    help: 'Brings the client workspace to a changelist. Only the preview is available yet.',
    names: { changelist: 'optional' },
    options: {
      preview: { help: 'Changes nothing, and tells what would change.' },
      force: { help: 'Also fetches what the client workspace has already.' },
      rebase: { help: 'Puts the fetched files below the local versions.' },
      'limit-files': limitFiles,
    },
    streams: true,
    run: async (input) => (input.preview ? (await files()).previewSyncTo(input) : notYet('sync files')),
  }),
  command({
    words: 'sync files',
    help: 'Fetches files from the server. Only the preview is available yet.',
    names: { patterns: 'some' },
    options: {
      preview: { help: 'Changes nothing, and tells what would change.' },
      force: { help: 'Also fetches what the client workspace has already.' },
      'list-files': { help: 'Names every file.' },
      dir: { help: 'Takes every pattern for a folder.' },
      rev: { value: 'REVISION', help: 'The files at this revision.' },
      ...connection,
    },
    streams: true,
    run: async (input) => (input.preview ? (await files()).previewSyncOf(input) : notYet('sync files')),
  }),
  command({
    words: 'sync thumb',
    help: 'Fetches the small pictures of files.',
    names: { patterns: 'some' },
    options: {
      force: { help: 'Also fetches what is there already.' },
      rev: { value: 'REVISION', help: 'The files at this revision.' },
      attr: { value: 'KIND', help: 'thumb, blur or both.' },
      ...connection,
    },
    run: async (input) => (await files()).syncThumbnails(input),
  }),
  ...later,
];

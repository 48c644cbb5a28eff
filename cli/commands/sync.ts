import { command, connection } from '../grammar.ts';

const previews = () => import('../server/replies/previews.ts');
const reconcile = () => import('../exchange/reconcile.ts');
const sync = () => import('../exchange/sync.ts');
const exchange = () => import('../exchange/exchanges.ts');

const limitFiles = { value: 'N', help: 'At most so many files for each changelist.' } as const;

const changelist = { value: 'CHANGELIST', help: 'Opens them there instead of in the default changelist.' } as const;

export const syncCommands = [
  command({
    words: 'sync changelist',
    help: 'Brings the client workspace to a changelist.',
    names: { changelist: 'optional' },
    options: {
      preview: { help: 'Changes nothing, and tells what would change.' },
      force: { help: 'Also fetches what the client workspace has already.' },
      rebase: { help: 'Puts the fetched files below the local versions.' },
      'limit-files': limitFiles,
    },
    streams: true,
    run: async (input, report) =>
      input.preview ? (await sync()).previewTo(input) : (await sync()).syncTo(input, report),
  }),
  command({
    words: 'sync files',
    help: 'Fetches files from the server.',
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
    run: async (input, report) =>
      input.preview ? (await previews()).previewSyncOf(input) : (await sync()).syncFiles(input, report),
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
    run: async (input) => (await import('../exchange/thumbnails.ts')).syncThumbnails(input),
  }),
  command({
    words: 'list exchanges',
    help: 'Lists which versions belong to which changelists.',
    run: async (input) => (await exchange()).listExchanges(input),
  }),
  command({
    words: 'submit cl',
    help: 'Submits a changelist; without a number the default one.',
    names: { changelist: 'optional' },
    options: {
      description: { value: 'TEXT', help: 'What the default changelist is about.' },
      squash: { help: 'Also removes all versions but the current one.' },
      'file-count': { value: 'N', help: 'Accepted for the client: the files are counted here.' },
    },
    streams: true,
    run: async (input, report) => (await import('../exchange/submit.ts')).submitChangelist(input, report),
  }),
  command({
    words: 'reconcile files',
    help: 'Opens files that were added, edited, deleted or moved without a check out.',
    names: { patterns: 'any' },
    options: { changelist, dir: { help: 'Takes every pattern for a folder.' }, ...connection },
    run: async (input) => (await reconcile()).reconcileFiles(input),
  }),
  command({
    words: 'reconcile included',
    help: 'Does the same for all files that versions are kept of.',
    options: { changelist },
    run: async (input) => (await reconcile()).reconcileIncluded(input),
  }),
  command({
    words: 'reconcile version',
    help: 'Does the same for the files in which a version differs from the server.',
    names: { target: 'optional' },
    options: { changelist, ...connection },
    run: async (input) => (await reconcile()).reconcileVersion(input),
  }),
  command({
    words: 'reconcile attributes',
    help: 'Brings the attributes of files in line with the server. Files of this server have none.',
    options: connection,
    run: async (input) => (await reconcile()).reconcileAttributes(input),
  }),
];

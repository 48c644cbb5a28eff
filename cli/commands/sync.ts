import { command, connection } from '../grammar.ts';
import { later } from './not-yet.ts';

const previews = () => import('../server/replies/previews.ts');
const sync = () => import('../exchange/sync.ts');
const exchange = () => import('../exchange/exchanges.ts');

const limitFiles = { value: 'N', help: 'At most so many files for each changelist.' } as const;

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
      input.preview ? (await previews()).previewSyncTo(input) : (await sync()).syncTo(input, report),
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
    run: async (input) => (await import('../server/replies/thumbnails.ts')).syncThumbnails(input),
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
  ...later('reconcile files', 'reconcile files', 'reconcile included'),
  ...later('reconcile versions', 'reconcile version'),
  ...later('reconcile attributes', 'reconcile attributes'),
];

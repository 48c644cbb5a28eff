import { after, before, describe, test } from 'node:test';
import { assertTaken } from '../../../cli/testing.ts';
import { CannedBackEnd, emptyMessage, type Calls } from '../testing/canned-back-end.ts';
import { cmdDelete, cmdPrint } from './commands-files.ts';
import { cmdReconcileAttributes } from './commands-sync.ts';
import * as backend from './index.ts';

const W = { workdir: '/w' };
const connection = {
  xqclient: 'ann-ws',
  xqhost: 'h',
  xqconfigName: 'cfg',
  xqcharset: 'utf8',
  xquser: 'ann',
  xqport: '1666',
};
const CONN = '--xqport 1666 --xquser ann --xqcharset utf8 --xqconfig cfg --xqhost h --xqclient ann-ws';
const noConnection = { xqport: '', xquser: undefined };
const data = { type: 0, myVersion: 'v1', theirVersion: 'v2' };

// What is called, and the argument list that it must make; '' stands for an empty argument.
const calls: Calls = [
  // Signing in, and what is known of the server
  [() => backend.cmdLoginWithPassword({ password: 'pw' }), 'login --format proto --password-env ORVIK_TMP_PW'],
  [
    () => backend.cmdLoginWithPassword({ password: 'pw', setGlobalEnv: true, ...W, ...connection }),
    `login --format proto --password-env ORVIK_TMP_PW ${CONN} --set-env --workdir /w`,
  ],
  [
    () => backend.cmdLogin({ setGlobalEnv: true, ...W, ...connection }),
    `login --format proto ${CONN} --set-env --workdir /w`,
  ],
  [() => backend.cmdLogout({ ...connection, ...W }), `logout --format proto ${CONN} --workdir /w`],
  [
    () => backend.cmdUpdatePassword({ currentPassword: 'a', newPassword: 'b', ...W, ...connection }),
    `update password --password-env ORVIK_TMP_PW --new-password-env ORVIK_TMP_NEW_PW ${CONN} --workdir /w`,
  ],
  [() => backend.cmdDescribeTicket({ ...W, ...connection }), `describe ticket --workdir /w --format proto ${CONN}`],
  [() => backend.cmdListTickets({ workdir: '~' }), 'list tickets --workdir ~ --format proto'],
  [() => backend.cmdTrust({ force: true, ...connection }), `trust --format proto ${CONN} --force`],
  [() => backend.cmdPing({ ...W, ...noConnection }), 'ping --workdir /w --format proto'],
  [
    () => backend.cmdDescribeInfo({ ...W, extensive: true, ...connection }),
    `describe info --format proto --workdir /w --extensive ${CONN}`,
  ],
  [() => backend.cmdDescribeConfig(W), 'describe config --workdir /w --format proto'],
  [
    () => backend.cmdCreateXQConfig({ ...W, dryRun: true, purge: true, ...connection }),
    `create xqconfig --format proto --workdir /w ${CONN} --preview --purge`,
  ],
  [() => backend.cmdListXQServers(W), 'list xqservers --format proto --workdir /w'],
  [() => backend.cmdListProperties(W), 'list properties --format proto --workdir /w'],
  [
    () => backend.cmdListProperties({ ...W, name: 'P', ...connection }),
    `list properties P --format proto --workdir /w ${CONN}`,
  ],
  // Clients, depots and streams
  [() => backend.cmdCreateClient({ name: 'c', root: '/r' }), 'create client c /r --format proto'],
  [
    () =>
      backend.cmdCreateClient({
        name: 'c',
        root: '/r',
        stream: '//s/m',
        template: 't',
        createXQConfig: true,
        clobber: true,
        setroot: true,
        ...connection,
      }),
    `create client c /r --format proto --stream //s/m --template t --create-xqconfig --clobber --setroot ${CONN}`,
  ],
  [
    () => backend.cmdListClients({ ...W, exists: true, hostname: 'h', username: 'u', filter: 'f', ...connection }),
    `list clients --format proto --workdir /w --exists --hostname h --username u --filter f ${CONN}`,
  ],
  [() => backend.cmdListDepots({ ...W, type: 'all' }), 'list depots --format proto --workdir /w'],
  [
    () => backend.cmdListDepots({ ...W, type: 'stream', ...connection }),
    `list depots --format proto --workdir /w --type stream ${CONN}`,
  ],
  [() => backend.cmdListStreams(W), 'list streams --format proto --workdir /w'],
  [
    () => backend.cmdListStreams({ ...W, filter: 'F', limit: 0, ...connection }),
    `list streams --format proto --workdir /w --filter F --limit 0 ${CONN}`,
  ],
  [
    () => backend.cmdDescribeStreams({ ...W, streams: ['//s/a', '//s/b'], ...connection }),
    `describe stream //s/a //s/b --format proto --workdir /w ${CONN}`,
  ],
  [
    () => backend.cmdDescribeStreamStatus({ ...W, stream: '//s/a', interchanges: true, ...connection }),
    `describe stream-status //s/a --format proto --workdir /w --interchanges ${CONN}`,
  ],
  [() => backend.cmdCopyStream(W), 'copy stream --format proto --workdir /w'],
  [
    () => backend.cmdCopyStream({ ...W, source: '//s/a', preview: true, ...connection }),
    `copy stream //s/a --format proto --workdir /w --preview ${CONN}`,
  ],
  [
    () => backend.cmdSwitchStream({ ...W, stream: '//s/a', ...connection }),
    `switch stream //s/a --format proto --workdir /w ${CONN}`,
  ],
  [
    () => backend.cmdRevertStreamSpec({ ...W, changelist: 'default' }),
    'revert --stream-spec --workdir /w --format proto',
  ],
  [
    () => backend.cmdRevertStreamSpec({ ...W, changelist: '7' }),
    'revert --stream-spec --workdir /w --format proto --changelist 7',
  ],
  // Changelists, shelves and reviews
  [() => backend.cmdListPendingChangelists(W), 'list changelists pending --format proto --workdir /w'],
  [
    () => backend.cmdListPendingChangelists({ ...W, maxFiles: 9 }),
    'list changelists pending --format proto --workdir /w --limit-files 9',
  ],
  [
    () => backend.cmdListSubmittedChangelists({ ...W, from: 5, max: 128 }),
    'list changelists submitted --format proto --workdir /w --from 5 --limit 128',
  ],
  [() => backend.cmdListShelvedChangelists({ ...W, max: 0 }), 'list changelists shelved --format proto --workdir /w'],
  [
    () =>
      backend.cmdListShelvedChangelists({ ...W, max: 3, rootOnly: true, crossWorkspaceMine: true, excludeBots: true }),
    'list changelists shelved --format proto --workdir /w --max 3 --root-only --cross-workspace-mine --exclude-bots',
  ],
  [
    () => backend.cmdDescribeChangelist({ ...W, cl: 7, maxFiles: 2 }),
    'describe changelist 7 --format proto --workdir /w --limit-files 2',
  ],
  [() => backend.cmdCreateChangelist('/w'), 'create changelist --format proto --workdir /w'],
  [
    () => backend.cmdCreateChangelist('/w', { message: 'm', empty: true }),
    'create changelist --format proto --workdir /w --description m --empty',
  ],
  [() => backend.cmdRemoveChangelists({ ...W, cls: ['7', '8'] }), 'remove changelist 7 8 --format proto --workdir /w'],
  [
    () => backend.cmdAddToChangelist({ ...W, cl: '7', files: ['a', '-b'] }),
    'update changelist 7 --format proto --workdir /w --add a --add -b',
  ],
  [
    () => backend.cmdUpdateChangelistDescription({ ...W, cl: '7', description: '' }),
    "update changelist 7 --description '' --format proto --workdir /w",
  ],
  [
    () => backend.cmdShelve({ ...W, cl: '7', replace: true, files: ['a', 'b'] }),
    'shelve 7 --format proto --workdir /w --replace a b',
  ],
  [
    () =>
      backend.cmdUnshelve({ ...W, cl: '7', force: true, into: '8', stream: '//s/a', noAutoStream: true, files: ['a'] }),
    'unshelve 7 --format proto --workdir /w --force --into 8 --stream //s/a --no-auto-stream a',
  ],
  [() => backend.cmdUnshelveToExperiment({ ...W, cl: '7' }), "unshelve 7 --format proto --workdir /w --experiment ''"],
  [
    () =>
      backend.cmdUnshelveToExperiment({ ...W, cl: '7', name: 'e', force: true, stream: '//s/a', noAutoStream: true }),
    'unshelve 7 --format proto --workdir /w --experiment e --force --stream //s/a --no-auto-stream',
  ],
  [() => backend.cmdRemoveShelve({ ...W, cl: '7' }), 'remove shelve 7 --format proto --workdir /w'],
  [() => backend.cmdSubmitShelved({ ...W, cl: '7' }), 'submit shelved 7 --format proto --workdir /w'],
  [
    () => backend.cmdDescribeReview({ ...W, cl: '7', ...connection }),
    `describe review 7 --format proto --workdir /w ${CONN}`,
  ],
  [
    () => backend.cmdCreateReview({ ...W, cl: '7', ...connection }),
    `create review 7 --format proto --workdir /w ${CONN}`,
  ],
  // Files on the server
  [() => backend.cmdCheckout({ ...W, files: ['a', '--force'] }), 'checkout a ./--force --workdir /w --format proto'],
  [
    () => backend.cmdCheckout({ ...W, files: ['a'], changelist: '7' }),
    'checkout a --workdir /w --format proto --changelist 7',
  ],
  [() => cmdDelete({ ...W, files: ['a'], changelist: '7' }), 'delete a --workdir /w --format proto --changelist 7'],
  [() => backend.cmdRevertFiles({ ...W, files: ['a'] }), 'revert a --workdir /w --format proto --keep-changes'],
  [() => backend.cmdRevertFiles({ ...W, files: ['a'], discardChanges: true }), 'revert a --workdir /w --format proto'],
  [() => backend.cmdCreateLock({ ...W, files: ['a'] }), 'create lock a --format proto --workdir /w'],
  [() => backend.cmdRemoveLock({ ...W, files: ['a'] }), 'remove lock a --workdir /w --format proto'],
  [
    () => backend.cmdDescribeFstat({ ...W, files: ['a'], raw: true, shelvedChange: '7', rev: '#2' }),
    'describe fstat a --workdir /w --format proto --raw --shelved 7',
  ],
  [
    () => backend.cmdDescribeFstat({ ...W, files: ['a'], rev: '#2' }),
    'describe fstat a --workdir /w --format proto --rev #2',
  ],
  [
    () =>
      backend.cmdQueryFstat({
        ...W,
        ...connection,
        patterns: ['a/...'],
        maxFiles: 4,
        openOnly: true,
        outdatedOpenOnly: true,
        syncedOnly: true,
        dir: true,
        raw: true,
      }),
    `describe fstat a/... --workdir /w --format proto --limit 4 --open --outdated-open --synced --dir --raw ${CONN}`,
  ],
  [
    () => backend.cmdListXQDirs({ ...W, pattern: '*', ...connection }),
    `list xqdirs * --workdir /w --format proto ${CONN}`,
  ],
  [
    () => cmdPrint({ ...W, depotFile: '//d/a', temp: true, outputPath: '/o', rev: '#1' }),
    'print //d/a --workdir /w --format proto --temp --rev #1',
  ],
  [
    () => cmdPrint({ ...W, depotFile: '//d/a', outputPath: '/o' }),
    'print //d/a --workdir /w --format proto --output /o',
  ],
  [
    () => backend.cmdPrintToTemp({ ...W, depotFile: '//d/a', shelvedChange: '7', rev: '#1' }),
    'print //d/a --workdir /w --format proto --temp --shelved 7',
  ],
  [() => backend.cmdIgnore({ ...W, ignorePath: '-tmp' }), 'ignore -tmp --workdir /w --format proto'],
  [() => backend.cmdIsIgnored({ ...W, paths: ['a', '-b'] }), 'is ignored a ./-b --workdir /w --format proto'],
  // Between working copy and server
  [
    () => backend.cmdReconcileFiles('/w', { changelist: '7', dir: true, patterns: ['a', '-b'], ...connection }),
    `reconcile files --format proto --workdir /w --changelist 7 --dir ${CONN} a ./-b`,
  ],
  [
    () => backend.cmdReconcileIncluded('/w', { changelist: '7' }),
    'reconcile included --format proto --workdir /w --changelist 7',
  ],
  [() => backend.cmdReconcileVersion('/w'), 'reconcile version HEAD --format proto --workdir /w'],
  [
    () => backend.cmdReconcileVersion('/w', { target: '', changelist: '7', ...connection }),
    `reconcile version '' --format proto --workdir /w --changelist 7 ${CONN}`,
  ],
  [() => cmdReconcileAttributes('/w', connection), `reconcile attributes --format proto --workdir /w ${CONN}`],
  [
    () => backend.cmdPreviewSyncChangelist({ ...W, maxFiles: -1 }),
    'sync changelist --preview --format proto --workdir /w',
  ],
  [
    () => backend.cmdPreviewSyncChangelist({ ...W, changelist: '7', maxFiles: 3, force: true }),
    'sync changelist --preview --format proto --workdir /w 7 --limit-files 3 --force',
  ],
  [
    () =>
      backend.cmdPreviewSyncFiles({
        ...W,
        ...connection,
        patterns: ['--force'],
        force: true,
        listFiles: true,
        dir: true,
        rev: '#1',
      }),
    `sync files ./--force --preview --workdir /w --format proto --force --list-files --dir --rev #1 ${CONN}`,
  ],
  [() => backend.cmdListExchanges(W), 'list exchanges --workdir /w --format proto'],
  [
    () => backend.cmdSyncThumb({ ...W, files: ['a'], force: true, rev: '#1', attr: 'blur', ...connection }),
    `sync thumb a --workdir /w --format proto --force --rev #1 --attr blur ${CONN}`,
  ],
  [() => backend.cmdListXQConflicts({ ...W, cl: 0 }), 'list conflicts xq --workdir /w --format proto'],
  [() => backend.cmdListXQConflicts({ ...W, cl: 7 }), 'list conflicts xq --workdir /w --format proto --cl 7'],
  [() => backend.cmdListLocalConflicts(W), 'list conflicts local --workdir /w --format proto'],
  [() => backend.cmdResolveXQ({ ...W, files: ['a'], resolution: 0 }), 'resolve xq a --workdir /w --format proto'],
  [
    () => backend.cmdResolveXQ({ ...W, files: ['a'], resolution: 1 }),
    'resolve xq a --mine --workdir /w --format proto',
  ],
  [
    () => backend.cmdResolveXQ({ ...W, files: ['a'], resolution: 2 }),
    'resolve xq a --theirs --workdir /w --format proto',
  ],
  [
    () => backend.cmdResolveLocal({ ...W, data, hash: '', files: ['--theirs'], resolution: 'm' }),
    "resolve local rebase v1 v2 '' ./--theirs --mine --workdir /w --format proto",
  ],
  [
    () => backend.cmdResolveLocal({ ...W, data: { ...data, type: 1 }, hash: 'h', files: ['a'], resolution: 't' }),
    'resolve local sync v1 v2 h a --theirs --workdir /w --format proto',
  ],
];

describe('commands for the server', () => {
  const canned = new CannedBackEnd();
  before(() => canned.install());
  after(() => canned.remove());

  test('make exactly their argument lists, which the back end takes', async () => {
    for (const args of await canned.check(emptyMessage, calls)) assertTaken(args);
  });
});

import { chmodSync, chownSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { host } from '../system/host.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { findOrvik, isTrusted, sanitizeAddress } from './disk-navigation.ts';

it.each([
  ['downLoads', '/home/mira/Downloads'],
  ['/data/Desktop/', '/data/Desktop'],
  ['~', '/home/mira'],
  ['~/my art/', '/home/mira/my art'],
  ['~anna/art', '~anna/art'],
  ['"/data/my art"', '/data/my art'],
  ['/data/my "art"', '/data/my "art"'],
  ['file:///data/my%20art%231', '/data/my art#1'],
  ['file://localhost/data/50%', '/data/50%'],
])('reads the address %s as %s', (address, path) => {
  installNodeHost({ boot: { platform: 'linux', home: '/home/mira' } });
  expect(sanitizeAddress(address)).toBe(path);
});

it.each([
  ['documents', 'C:/Users/mira/Documents'],
  ['~\\art', 'C:/Users/mira/art'],
  ['d:', 'd:/'],
  ['D:\\\\work\\\\art', 'D:/work/art'],
  ['\\\\forge\\art', '//forge/art'],
  ['\\\\\\\\forge\\\\art', '//forge/art'],
  ['file:///D:/my%20art', 'D:/my art'],
  ['file://forge/art/new', '//forge/art/new'],
])('on Windows reads the address %s as %s', (address, path) => {
  installNodeHost({ boot: { platform: 'win32', home: 'C:\\Users\\mira' } });
  expect(sanitizeAddress(address)).toBe(path);
});

it('finds the nearest folder above a path that holds a store', async () => {
  installNodeHost();
  const { home, cwd } = host().boot;
  mkdirSync(`${home}/ship/.orvik`, { recursive: true });
  mkdirSync(`${home}/ship/art/sails`, { recursive: true });
  mkdirSync(`${home}/notes`);
  writeFileSync(`${home}/notes/.orvik`, 'a file of that name is no store');
  mkdirSync(`${cwd}/.orvik`);

  const ship = { isInWorkspace: true, workspacePath: `${home}/ship` };
  expect(await findOrvik(`${home}/ship/art/sails`)).toEqual({
    ...ship,
    absPath: `${home}/ship/art/sails`,
    workspaceRelPath: 'art/sails',
  });
  expect(await findOrvik(`${home}/ship`)).toMatchObject({ ...ship, workspaceRelPath: '.' });
  expect(await findOrvik(`${home}/ship/gone`)).toMatchObject({ ...ship, workspaceRelPath: 'gone' });
  expect(await findOrvik(`${home}/notes`)).toMatchObject({ workspacePath: cwd, workspaceRelPath: 'home/notes' });
  mkdirSync(`${home}/linked`);
  symlinkSync(`${home}/ship/.orvik`, `${home}/linked/.orvik`);
  expect((await findOrvik(`${home}/linked`)).workspacePath).toBe(`${home}/linked`);
  expect(await findOrvik('notes')).toEqual({
    absPath: 'notes',
    isInWorkspace: false,
    workspacePath: '',
    workspaceRelPath: '',
  });
});

it.skipIf(process.getuid?.() !== 0)('passes by a store that another user put where everybody may write', async () => {
  installNodeHost();
  const { cwd } = host().boot;
  mkdirSync(`${cwd}/shared/.orvik`, { recursive: true });
  mkdirSync(`${cwd}/shared/private`);
  symlinkSync(`${cwd}/shared`, `${cwd}/way`);
  const isFound = (name: string) => findOrvik(`${cwd}/${name}`).then(({ isInWorkspace }) => isInWorkspace);
  const places = ['shared', 'shared/private', 'shared/private/gone', 'way'];
  chownSync(`${cwd}/shared/.orvik`, 65534, 65534);
  expect(await Promise.all(places.map(isFound))).toEqual([true, false, false, true]);
  chmodSync(`${cwd}/shared`, 0o1777);
  expect(await Promise.all(places.map(isFound))).toEqual([false, false, false, false]);
});

// The back end has the same table: see cli/store/hostile.test.ts.
for (const { what, store, holder = 0, mode = 0o755, below, counts } of [
  { what: "one's own where everybody may write", store: 1, mode: 0o1777, below: 2, counts: true },
  { what: "the system's", store: 0, holder: 2, below: 2, counts: true },
  { what: "a stranger's where everybody may write", store: 2, mode: 0o1777, counts: false },
  { what: "a stranger's there, above one's own folder", store: 2, mode: 0o1777, below: 1, counts: false },
  { what: "a stranger's above one's own folder", store: 2, holder: 2, below: 1, counts: false },
  {
    what: "a stranger's above a folder of the same owner, who doesn't have what is between",
    store: 2,
    below: 2,
    counts: false,
  },
  { what: 'one whose owner has all around', store: 2, holder: 2, mode: 0o777, below: 2, counts: true },
  { what: "a colleague's in the folder of a team", store: 2, mode: 0o2775, counts: true },
  { what: "a colleague's above a folder in that of a team", store: 2, mode: 0o2775, below: 1, counts: false },
])
  it(`finds that the store ${what} ${counts ? 'counts' : "doesn't count"}`, () => {
    const owned = (uid: number, mode = 0o755) => ({ uid, mode });
    expect(isTrusted(1, owned(store), owned(holder, mode), below === undefined ? below : owned(below))).toBe(counts);
  });

import { chmodSync, chownSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { HeldBackEnd } from '../../testing/held-back-end.ts';
import { installNodeHost, type NodeHost } from '../../testing/node-host.ts';
import { CommandBus } from '../commands/command-bus.ts';
import { CommandId } from '../commands/command-id.ts';
import { messagesSince } from '../log/user-message-log.ts';
import { AddressBarStateService } from './address-bar-state.service.ts';
import { BackwardsForwardsService } from './backwards-forwards.service.ts';
import { ChangeViewStateService } from './change-view-state.service.ts';
import { DiskNavigationService } from './disk-navigation.service.ts';

@Component({ template: '' })
class Screen {}

let node: NodeHost;
let home: string;
let navigation: DiskNavigationService;
let history: BackwardsForwardsService;
let router: Router;

const place = () => [router.url, navigation.getCurrentNavigation().absPath.replace(home, '~')];
const lastMessage = () => messagesSince(0).at(-1)?.text;

beforeEach(() => {
  node = installNodeHost();
  home = node.boot.home;
  for (const folder of ['ship/.orvik', 'ship/art', 'notes']) mkdirSync(`${home}/${folder}`, { recursive: true });
  TestBed.configureTestingModule({ providers: [provideRouter([{ path: '**', component: Screen }])] });
  navigation = TestBed.inject(DiskNavigationService);
  history = TestBed.inject(BackwardsForwardsService);
  router = TestBed.inject(Router);
});

it('starts at home, announces each move and tells the host which workspace shows', async () => {
  const seen: string[] = [];
  navigation.onNavigateDir$.subscribe(({ absPath }) => seen.push(absPath.replace(home, '~')));
  await navigation.openDirUIFlow(`${home}/ship/art`);
  expect(seen.at(-1)).toBe('~/ship/art');
  expect(navigation.getStateSnapshot()).toEqual({
    absPath: `${home}/ship/art`,
    isInWorkspace: true,
    workspacePath: `${home}/ship`,
    workspaceRelPath: 'art',
    activeView: 'localVersions',
  });
  expect(node.sent.at(-1)).toEqual(['window-workspace', `${home}/ship`]);
  await router.navigateByUrl('/settings');
  navigation.reportWorkspace();
  expect(node.sent.at(-1)).toEqual(['window-workspace', '']);
});

it('presses nothing on the new screen with the second click of a double one', async () => {
  const pressed = vi.fn();
  const button = document.body.appendChild(document.createElement('button'));
  button.onclick = pressed;
  await navigation.openDirUIFlow(`${home}/ship`);
  for (const detail of [2, 1]) button.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  button.remove();
  expect(pressed.mock.calls).toMatchObject([[{ detail: 1 }]]);
});

it('refuses a place that does not exist, except inside a workspace', async () => {
  await navigation.openDirUIFlow(`${home}/ship/lost`);
  expect(place()).toEqual(['/workspace', '~/ship/lost']);
  for (const address of [`${home}/lost`, 'ship', '']) {
    await navigation.openDirUIFlow(address);
    expect(lastMessage()).toBe(`${address} is not a directory that exists on disk.`);
  }
  expect(place()).toEqual(['/workspace', '~/ship/lost']);
  expect(history.depth()).toBe(1);
});

it('goes to a place that was copied with blanks around it, unless its name has them', async () => {
  await navigation.navigateToDirUIFlow(` ${home}/ship/art `);
  expect(place()).toEqual(['/workspace', '~/ship/art']);
  mkdirSync(`${home}/ship/art `);
  await navigation.navigateToDirUIFlow(`${home}/ship/art `);
  expect(place()).toEqual(['/workspace', '~/ship/art ']);
});

it('stays where somebody has gone while a slow network folder was to be opened', async () => {
  const slow = Promise.withResolvers<void>();
  const { call } = node;
  node.call = (async (name: 'stat', path: string) => {
    if (name === 'stat' && path === `${home}/ship`) await slow.promise;
    return call.call(node, name, path);
  }) as NodeHost['call'];
  const late = navigation.openDirUIFlow(`${home}/ship`);
  await navigation.openDirUIFlow(`${home}/notes`);
  slow.resolve();
  await late;
  expect(place()).toEqual(['/workspace', '~/notes']);
});

it('opens the folder of a file, with the file selected', async () => {
  writeFileSync(`${home}/ship/art/sail.png`, '');
  await navigation.openDirUIFlow(`${home}/ship/art/sail.png`);
  expect(place()).toEqual(['/workspace', '~/ship/art']);
  const { relpath, isDir } = TestBed.inject(ChangeViewStateService).getSelectedFile();
  expect([relpath, isDir]).toEqual(['art/sail.png', false]);
});

it('takes a change of screen and folder back and forth in one step', async () => {
  await router.navigateByUrl('/settings');
  TestBed.inject(AddressBarStateService).setAddressBarLabel('Preferences');
  await navigation.openDirUIFlow(`${home}/notes`);
  expect(TestBed.inject(AddressBarStateService).getCurrentLabel()).toBe('');
  expect(place()).toEqual(['/workspace', '~/notes']);
  await history.goBackward();
  expect(place()).toEqual(['/settings', '~']);
  await history.goForward();
  expect(place()).toEqual(['/workspace', '~/notes']);
  expect(history.depth()).toBe(1);
});

it('goes back to another screen also where the folder from before is gone', async () => {
  mkdirSync(`${home}/old`);
  await navigation.openDirUIFlow(`${home}/old`);
  await router.navigateByUrl('/settings');
  await navigation.openDirUIFlow(`${home}/notes`);
  rmSync(`${home}/old`, { recursive: true });
  await history.goBackward();
  expect([place(), history.position()]).toEqual([['/settings', '~/notes'], 0]);
});

it('leaves no way back to an address that asks for a folder, which would lead forward again', async () => {
  await router.navigateByUrl(`/workspace?cwd=${home}/notes&forceReload=1`);
  await navigation.openDirUIFlow(`${home}/notes`);
  await history.goBackward();
  expect(place()).toEqual(['/workspace', '~']);
});

it('moves up, also with a way back, and stays where it is at the root and on a failure', async () => {
  await navigation.navigateToDir(`${home}/notes`);
  expect((await navigation.navigateUp()).absPath).toBe(home);
  expect(history.depth()).toBe(2);
  await navigation.navigateToDir('/', true);
  expect((await navigation.navigateUp()).absPath).toBe('/');
  expect(history.depth()).toBe(2);
  mkdirSync(`${home}/a/b`, { recursive: true });
  await navigation.navigateToDir(`${home}/a/b`, true);
  rmSync(`${home}/a`, { recursive: true });
  expect((await navigation.navigateUp()).absPath).toBe(`${home}/a/b`);
  expect(lastMessage()).toBe(`${home}/a is not a directory that exists on disk.`);
});

it('switches a feature that is typed as a place', async () => {
  await navigation.navigateToDirUIFlow('$terminal off');
  expect(lastMessage()).toBe('$terminal is now off.');
  expect(history.depth()).toBe(0);
});

it('opens a place by command, and leaves a failure to the messages', async () => {
  const bus = new CommandBus();
  navigation.registerCommands(bus);
  expect(await bus.dispatch(CommandId.NavigationOpenDir, { path: '/lost/and/found' })).toBe(true);
  expect(lastMessage()).toBe('/lost/and/found is not a directory that exists on disk.');
});

const reload = { getEntriesByType: () => [{ type: 'reload' }] };

async function afterReload(): Promise<string> {
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({ providers: [provideRouter([{ path: '**', component: Screen }])] });
  navigation = TestBed.inject(DiskNavigationService);
  await vi.waitFor(() => expect(navigation.getCurrentNavigation().absPath).not.toBe(''));
  return navigation.getCurrentNavigation().absPath;
}

it('stays where it was when its page is loaded anew, unless that folder is gone', async () => {
  await navigation.openDirUIFlow(`${home}/notes`);
  vi.stubGlobal('performance', reload);
  expect(await afterReload()).toBe(`${home}/notes`);
  rmSync(`${home}/notes`, { recursive: true });
  expect(await afterReload()).toBe(home);
  vi.unstubAllGlobals();
  await navigation.openDirUIFlow(`${home}/ship`);
  expect(await afterReload()).toBe(home);
});

it.skipIf(process.getuid?.() !== 0)("stays in a team's workspace that was entered by its top folder", async () => {
  const [mira, colleague, stranger] = [1001, 1002, 1003];
  node.boot.uid = mira;
  for (const [folder, owner, mode] of [
    ['team', 0, 0o2775],
    ['team/.orvik', colleague, 0o700],
    ['team/open', colleague, 0o777],
    ['team/open/.orvik', stranger, 0o755],
    ['team/open/sails', mira, 0o755],
  ] as const) {
    const path = `${home}/${folder}`;
    mkdirSync(path);
    chownSync(path, owner, owner);
    chmodSync(path, mode);
  }
  const workspace = () => navigation.getCurrentNavigation().workspacePath.replace(home, '~');
  const seen: string[] = [];
  for (const folder of ['team/open/sails', 'team', 'team/open', 'team/open/sails', 'notes']) {
    await navigation.openDirUIFlow(`${home}/${folder}`);
    seen.push(workspace());
  }
  expect(seen).toEqual(['', '~/team', '~/team', '~/team', '']);
  await history.goBackward();
  expect(workspace()).toBe('~/team');
  vi.stubGlobal('performance', reload);
  expect(await afterReload()).toBe(`${home}/team/open/sails`);
  vi.unstubAllGlobals();
  expect(workspace()).toBe('~/team');
  chmodSync(`${home}/team`, 0o777);
  expect((await navigation.navigateToDir(`${home}/team/open/sails`)).isInWorkspace).toBe(false);
});

it.skipIf(process.getuid?.() !== 0)('says why a workspace that is there is not opened', async () => {
  const backEnd = new HeldBackEnd();
  backEnd.install();
  mkdirSync(`${home}/share/.orvik`, { recursive: true });
  writeFileSync(`${home}/share/.orvik/state.json`, '');
  chownSync(`${home}/share/.orvik`, 1002, 1002);
  chmodSync(`${home}/share`, 0o777);
  node.boot.uid = 1001;
  await navigation.openDirUIFlow(`${home}/share`);
  expect(navigation.getCurrentNavigation().isInWorkspace).toBe(false);
  (await backEnd.next()).refuse('xq', 0);
  await vi.waitFor(() => expect(lastMessage()).toBe('xq/0'));
  backEnd.remove();
});

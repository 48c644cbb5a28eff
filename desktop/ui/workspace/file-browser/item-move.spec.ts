import { rmSync } from 'node:fs';
import { ElementRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { fileManagerCalls } from '../../../app/shell/file-manager.ts';
import { DecisionBroker, DiskNavigationService, FlowSteps, WorkspaceCommands } from '../../core/index.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { makeWorkspace } from '../../testing/workspace.ts';
import { OvkWorkspaceService } from '../../versions/index.ts';
import { BrowserList } from './browser-list.ts';
import { fileBrowserParts } from './file-browser-parts.ts';
import { elementIdOf, getUniqueItemId } from './item-ids.ts';
import { ItemClipboard } from './item-clipboard.ts';
import { ItemRename } from './item-rename.ts';

let W: string;
let store: OvkWorkspaceService;
let copied: string[];
let rename: ItemRename;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue(undefined);
  copied = [];
  const { home } = installNodeHost({
    boot: { platform: 'linux' },
    calls: { readClipboardFiles: () => copied, ...fileManagerCalls },
  }).boot;
  W = `${home}/ship`;
  const files = ['scenes/cache/a', 'scenes/cache/b/c', 'scenes/d', 'private/e', 'old/scenes/f', 'draft', 'final'];
  (await makeWorkspace(W)).write(Object.fromEntries(files.map((name) => [name, name])));
  const browser = { provide: ElementRef, useValue: new ElementRef(document.body) };
  TestBed.configureTestingModule({ providers: [provideRouter([]), ...fileBrowserParts, browser] });
  store = TestBed.inject(OvkWorkspaceService);
  vi.spyOn(TestBed.inject(DecisionBroker), 'decide').mockResolvedValue('keep-both');
  vi.spyOn(TestBed.inject(WorkspaceCommands), 'run').mockResolvedValue(true);
  rename = TestBed.inject(ItemRename);
  await TestBed.inject(DiskNavigationService).navigateToDir(W);
});

/** Types another name, as in the page. */
async function call(name: string, text: string): Promise<void> {
  const list = TestBed.inject(BrowserList);
  const item = await vi.waitUntil(() => list.find(`${W}/${name}`));
  document.body.innerHTML = `<p id="${elementIdOf(getUniqueItemId(item.stats.abspath))}"><b class="file-display-name"></b></p>`;
  const renamed = rename.renameItem(item);
  const field = document.querySelector('input')!;
  field.value = text;
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  await renamed;
}

function move(name: string, folder: string): Promise<boolean> {
  copied = [`${W}/${name}`];
  return TestBed.inject(ItemClipboard).pasteItemFromClipboard(`${W}/${folder}`, true);
}

/** Makes a version, and puts what it doesn't have in the place of something that it has. */
async function replace(name: string, by: string): Promise<void> {
  await store.reload(W);
  await store.stage(W, ['.']);
  await store.createVersion(W, '');
  rmSync(`${W}/${name}`, { recursive: true });
  await store.status(W);
  await call(by, name);
}

const within = ['scenes', ':!scenes/cache', 'scenes/cache/b'];

it.each<{ what: string; rules: string[]; act: () => Promise<unknown>; adds: string[]; says?: string }>([
  {
    what: 'a renamed folder, and what is left out of it',
    rules: within,
    act: () => call('scenes', 'shots (*)'),
    adds: ['shots (*)', ':!shots (*)/cache', 'shots (*)/cache/b'],
  },
  {
    what: 'a renamed folder that is left out',
    rules: ['.', ':!private'],
    act: () => call('private', 'secret'),
    adds: [':!secret'],
    says: 'Not tracked: secret',
  },
  {
    what: 'nothing that takes the name of one left out',
    rules: ['.', ':!art'],
    act: () => call('old', 'art'),
    adds: [],
    says: 'Not tracked: art',
  },
  {
    what: 'a file that one left out takes the place of',
    rules: ['.', ':!draft'],
    act: () => replace('final', 'draft'),
    adds: [],
  },
  {
    what: 'a folder that was left out, whatever was there before',
    rules: ['.', ':!private'],
    act: () => replace('old', 'private'),
    adds: [':!old'],
    says: 'Not tracked: old',
  },
  { what: 'a folder around it', rules: ['old/scenes'], act: () => call('old', 'Old'), adds: ['Old/scenes'] },
  { what: 'a moved folder', rules: ['scenes'], act: () => move('scenes', 'private'), adds: ['private/scenes'] },
  {
    what: 'nothing that leaves the tracked folders',
    rules: ['scenes'],
    act: () => move('scenes/d', 'private'),
    adds: [],
    says: 'Not tracked: private/d',
  },
  { what: 'nothing that is put out of sight', rules: ['.', ':!old'], act: () => move('scenes', 'old'), adds: [] },
  { what: 'nothing of a file that was there', rules: ['scenes'], act: () => move('scenes', 'old'), adds: [] },
])('keeps tracked, or untracked: $what', async ({ rules, act, adds, says }) => {
  const inform = vi.spyOn(TestBed.inject(FlowSteps), 'inform').mockReturnValue(undefined);
  await store.include(W, rules, true);
  await act();
  await store.runExclusive(W, async () => {});
  expect(await store.requestIncludes(W)).toEqual([...rules, ...adds]);
  expect(inform.mock.calls).toEqual(says ? [[says]] : []);
});

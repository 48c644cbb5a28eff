import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { CdkVirtualScrollViewport } from '@angular/cdk/scrolling';
import { ElementRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { firstValueFrom, of } from 'rxjs';
import { fileManagerCalls } from '../../../app/shell/file-manager.ts';
import { DiskNavigationService, SystemService } from '../../core/index.ts';
import { currentMessageSeq, messagesSince } from '../../core/log/user-message-log.ts';
import { installNodeHost, type NodeHost } from '../../testing/node-host.ts';
import { BrowserList } from './browser-list.ts';
import { fileBrowserParts } from './file-browser-parts.ts';
import { FileWatcherService } from '../file-watcher.service.ts';
import { ItemClipboard } from './item-clipboard.ts';
import { ItemFacts } from './item-facts.ts';
import { elementIdOf, getUniqueItemId } from './item-ids.ts';
import { ItemLayout } from './item-layout.ts';
import { ItemRename, whyNoName } from './item-rename.ts';
import { ItemSelection } from './item-selection.ts';
import { ItemStatus } from './item-status.ts';
import { NewItem } from './new-item.ts';

let host: NodeHost;
let folder: string;
let list: BrowserList;
let clipboard: ItemClipboard;
let picture: string | null;
/** Runs when a folder has been read and its watcher is about to begin. */
let beforeWatching: () => void;
/** Whether folders hold too much to be watched. */
let areLarge: boolean;
const files = () => readdirSync(folder).sort().join(' ');

beforeEach(async () => {
  picture = null;
  beforeWatching = () => {};
  areLarge = false;
  const hasMoreEntriesThan = () => {
    beforeWatching();
    return areLarge;
  };
  host = installNodeHost({
    boot: { platform: 'linux' },
    calls: { readClipboardImage: () => picture, hasMoreEntriesThan, ...fileManagerCalls },
  });
  folder = `${host.boot.home}/art`;
  mkdirSync(`${folder}/sub`, { recursive: true });
  for (const name of ['photo.final.png', 'taken.png']) writeFileSync(`${folder}/${name}`, name);
  const browser = { provide: ElementRef, useValue: new ElementRef(document.body) };
  TestBed.configureTestingModule({ providers: [provideRouter([]), ...fileBrowserParts, browser] });
  list = TestBed.inject(BrowserList);
  clipboard = TestBed.inject(ItemClipboard);
  await TestBed.inject(DiskNavigationService).navigateToDir(folder);
  await vi.waitFor(() => expect(list.items().length).toBe(4));
});

/** Renames the photo in the page, as someone who types and then presses a key. */
async function rename(text: string, key: string): Promise<{ selected: string; shown: string }> {
  const item = list.find(`${folder}/photo.final.png`)!;
  document.body.innerHTML = `<p id="${elementIdOf(getUniqueItemId(item.stats.abspath))}"><b class="file-display-name">photo.final.png</b></p>`;
  const renamed = TestBed.inject(ItemRename).renameItem(item);
  const label = document.querySelector('.file-display-name')!;
  const field = label.querySelector('input')!;
  const selected = field.value.slice(field.selectionStart!, field.selectionEnd!);
  field.value = text;
  field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  await renamed;
  return { selected, shown: label.textContent ?? '' };
}

/** Gives the list a height, and tells how far it is scrolled. */
function showRows(height: number): () => number {
  const rows = { start: 0, end: 4 };
  let offset = 0;
  const viewport = {
    renderedRangeStream: of(rows),
    getRenderedRange: () => rows,
    getViewportSize: () => height,
    measureScrollOffset: () => offset,
    scrollToOffset: (to: number) => (offset = to),
  };
  TestBed.inject(ItemLayout).virtualScroll.set(viewport as unknown as CdkVirtualScrollViewport);
  return () => offset;
}

it.each([
  ['boat.png', 'Enter', 'boat.png', undefined],
  ['boat.png', 'Escape', 'photo.final.png', undefined],
  ['  photo.final.png ', 'Enter', 'photo.final.png', undefined],
  ['   ', 'Enter', 'photo.final.png', undefined],
  ['taken.png', 'Enter', 'photo.final.png', '"taken.png" already exists.'],
  ['../boat.png', 'Enter', 'photo.final.png', 'A name can\'t contain "/".'],
  ['sub/boat.png', 'Enter', 'photo.final.png', 'A name can\'t contain "/".'],
  ['..', 'Enter', 'photo.final.png', '".." isn\'t a valid name.'],
])('renames to "%s" with %s', async (text, key, name, message) => {
  const seen = currentMessageSeq();
  expect(await rename(text, key)).toEqual({ selected: 'photo.final', shown: name });
  expect(files()).toBe([name, 'sub', 'taken.png'].sort().join(' '));
  expect(readFileSync(`${folder}/taken.png`, 'utf8')).toBe('taken.png');
  expect(messagesSince(seen).map((each) => each.text)).toEqual(message ? [message] : []);
});

it('says which characters Windows has in no name', () => {
  const found = ['linux', 'win32'].map((platform) => whyNoName('Plan: B?.png', platform));
  expect(found).toEqual([undefined, 'A name can\'t contain ":".']);
});

it('follows a renamed file to its new place', async () => {
  const offset = showRows(120);
  TestBed.inject(ItemSelection).selectItem(list.find(`${folder}/photo.final.png`)!);
  expect(offset()).toBe(40);
  await rename('zebra.png', 'Enter');
  await vi.waitFor(() => expect(offset()).toBe(80));
});

it('leaves the list as it is while somebody types a name, and then shows what came meanwhile', async () => {
  const { onFileChangesDir$ } = TestBed.inject(FileWatcherService);
  const item = list.find(`${folder}/taken.png`)!;
  document.body.innerHTML = `<p id="${elementIdOf(getUniqueItemId(item.stats.abspath))}"><b class="file-display-name">taken.png</b></p>`;
  const renamed = TestBed.inject(ItemRename).renameItem(item);
  const field = document.querySelector('input')!;
  const told = firstValueFrom(onFileChangesDir$);
  writeFileSync(`${folder}/render.png`, '');
  await told;
  field.dispatchEvent(new FocusEvent('blur')); // the window lost the focus, and not the field
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([list.find(`${folder}/render.png`), field.isConnected]).toEqual([undefined, true]);
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  await renamed;
  await vi.waitFor(() => expect(list.find(`${folder}/render.png`)).toBeDefined());
});

it('shows what has come into a folder that nobody watches as soon as somebody returns', async () => {
  areLarge = true;
  const frame = (number: number): string => `${folder}/sub/frame_${number}.png`;
  writeFileSync(frame(1), '');
  await TestBed.inject(DiskNavigationService).navigateToDir(`${folder}/sub`);
  await vi.waitFor(() => expect(list.find(frame(1))).toBeDefined());
  writeFileSync(frame(2), '');
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(list.find(frame(2))).toBeDefined());
});

it('gives new files and pasted pictures names of their own', async () => {
  const newItem = TestBed.inject(NewItem);
  for (const isDir of [false, false, true]) await newItem.createNewItemAndPromptRename(`${folder}/sub`, isDir);
  await clipboard.pasteItemFromClipboard(`${folder}/sub`);
  picture = btoa('picture');
  for (let copies = 0; copies < 3; copies++) await clipboard.pasteItemFromClipboard(`${folder}/sub`);
  expect(readdirSync(`${folder}/sub`).sort()).toEqual([
    'clipboard 0.png',
    'clipboard 1.png',
    'clipboard.png',
    'untitled file',
    'untitled file 2',
    'untitled folder',
  ]);
  expect(readFileSync(`${folder}/sub/clipboard 1.png`, 'utf8')).toBe('picture');
});

it('makes a folder that only the server has as soon as something is put into it', async () => {
  const far = (name: string) => `${folder}/far/${name}`;
  await TestBed.inject(NewItem).createNewItemAndPromptRename(far('new'), false);
  picture = btoa('picture');
  await clipboard.pasteItemFromClipboard(far('pasted'));
  await TestBed.inject(SystemService).moveFileViaFinderExplorer([`${folder}/taken.png`], far('moved'));
  expect(readdirSync(far(''), { recursive: true, encoding: 'utf8' }).sort()).toEqual([
    'moved',
    'moved/taken.png',
    'new',
    'new/untitled file',
    'pasted',
    'pasted/clipboard.png',
  ]);
});

it('shows the size that a file has now, whenever the folder is looked at again', async () => {
  const facts = TestBed.inject(ItemFacts);
  const size = () => (TestBed.tick(), facts.sysStatsOf(`${folder}/taken.png`).sizeStr);
  showRows(400);
  await vi.waitFor(() => expect(size()).toBe('9 Bytes'));
  writeFileSync(`${folder}/taken.png`, 'taken again');
  TestBed.inject(DiskNavigationService).refresh();
  await vi.waitFor(() => expect(size()).toBe('11 Bytes'));
});

it.each<[what: string, act: (ship: string) => void, left: string[]]>([
  ['comes', (ship) => writeFileSync(`${ship}/late.png`, ''), ['late.png', 'sail.png']],
  ['goes, with the whole workspace', (ship) => rmSync(ship, { recursive: true }), []],
])('misses nothing that %s between the reading of a folder and its watching', async (_what, act, left) => {
  const ship = `${host.boot.home}/ship`;
  mkdirSync(`${ship}/.orvik`, { recursive: true });
  writeFileSync(`${ship}/sail.png`, '');
  const refreshStatus = vi.spyOn(TestBed.inject(ItemStatus), 'refreshStatus').mockReturnValue();
  beforeWatching = () => act(ship);
  await TestBed.inject(DiskNavigationService).navigateToDir(ship);
  await vi.waitFor(() => expect(refreshStatus).toHaveBeenCalledOnce());
  const entries = list.items().filter(({ stats }) => stats.abspath.startsWith(`${ship}/`));
  expect(entries.map(({ stats }) => stats.abspath.slice(ship.length + 1))).toEqual(left);
});

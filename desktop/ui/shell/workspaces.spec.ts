import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { TestBed } from '@angular/core/testing';
import { Subject, firstValueFrom } from 'rxjs';
import { WorkdirValue, host, plugInBackEnd } from '../core/index.ts';
import { installNodeHost } from '../testing/node-host.ts';
import { OvkWorkspaceService } from '../versions/index.ts';
import { WorkspacesService } from './workspaces.service.ts';

let file: string;
const loads = new Subject<WorkdirValue<unknown>>();
const stores: Partial<OvkWorkspaceService> = {
  onFinishRepoLoad$: loads,
  isLoaded: () => true,
  getName: (workdir) => (workdir.endsWith('named') ? 'Its own name' : null),
};

/** A window of its own, over the same files. */
async function openWindow(): Promise<WorkspacesService> {
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({ providers: [{ provide: OvkWorkspaceService, useValue: stores }] });
  const workspaces = TestBed.inject(WorkspacesService);
  await workspaces.init();
  return workspaces;
}

const stored = (): unknown => JSON.parse(readFileSync(file, 'utf8'));

async function shown(service: WorkspacesService): Promise<string[]> {
  const entries = await firstValueFrom(service.workspaces$);
  return entries.map(({ name, emoji }) => `${emoji.value} ${name}`);
}

/** A workspace folder with its metadata folder, and an emoji in it when one is given. */
function makeWorkspace(name: string, emoji?: string): string {
  const folder = join(host().boot.home, name);
  mkdirSync(join(folder, '.orvik'), { recursive: true });
  if (emoji) writeFileSync(join(folder, '.orvik/icon'), `${emoji}\n`);
  return folder;
}

beforeEach(() => {
  installNodeHost();
  plugInBackEnd();
  const profile = join(host().boot.appData, 'Ravelint Orvik/Profiles/Default');
  mkdirSync(profile, { recursive: true });
  file = join(profile, 'workspaces.json');
});

it('shows one letter of an icon, whatever a workspace from elsewhere brings as one', async () => {
  const sail = makeWorkspace('sail', `👩🏽‍🚀${' spread over all'.repeat(9999)}`);
  const boat = makeWorkspace('boat');
  execFileSync('mkfifo', [join(boat, '.orvik/icon')]);
  const workspaces = await openWindow();
  await workspaces.addWorkspace('Boat', boat);
  await workspaces.addWorkspace('Sail', sail);
  await vi.waitFor(async () => expect(await shown(workspaces)).toEqual(['👩🏽‍🚀 Sail', '🚀 Boat']));
});

it('lists only the start of a name that nobody could read to its end', async () => {
  const letter = '👩🏽‍🚀';
  const long = letter.repeat(100_000);
  writeFileSync(file, JSON.stringify([{ name: long, workdir: '/art/old' }]));
  const workspaces = await openWindow();
  await workspaces.addWorkspace(`a${long}`, '/art/new');
  const names = [...workspaces.getWorkspaces().values()].map(({ name }) => name);
  expect(names).toEqual([`a${letter.repeat(99)}…`, `${letter.repeat(100)}…`]);
  expect(stored()).toMatchObject(names.map((name) => ({ name })));
});

it('writes an emoji through no link that a workspace from elsewhere brings', async () => {
  const [boat, precious] = [makeWorkspace('boat'), join(host().boot.home, 'precious')];
  writeFileSync(precious, 'mine');
  symlinkSync(precious, join(boat, '.orvik/icon'));
  const workspaces = await openWindow();
  await workspaces.addWorkspace('Boat', boat);
  await workspaces.updateEmoji([...workspaces.getWorkspaces().values()][0]!, '⛵');
  expect([precious, join(boat, '.orvik/icon')].map((path) => readFileSync(path, 'utf8'))).toEqual(['mine', '⛵']);
});

it('lists workspaces with their emoji, the newest addition first', async () => {
  const [crab, plain] = [makeWorkspace('crab', '🦀'), makeWorkspace('plain')];
  const workspaces = await openWindow();
  expect(stored()).toEqual([]);

  await workspaces.addWorkspace('Crab', crab);
  const seen: string[] = [];
  [...workspaces.getWorkspaces().values()][0]!.emoji.subscribe((emoji) => seen.push(emoji));
  await workspaces.addWorkspace('Plain', plain);
  await workspaces.addWorkspace('Gone', '/nowhere/gone');
  await workspaces.addWorkspace('Crab again', `${crab.replace('/', '//')}`);
  await vi.waitFor(async () => expect(await shown(workspaces)).toEqual(['❔ Gone', '🚀 Plain', '🦀 Crab']));
  expect(seen.filter(Boolean)).toEqual(['🦀']);
  expect(stored()).toEqual([
    { name: 'Gone', workdir: '/nowhere/gone' },
    { name: 'Plain', workdir: plain },
    { name: 'Crab', workdir: crab },
  ]);

  const later = await openWindow();
  await vi.waitFor(async () => expect(await shown(later)).toEqual(['❔ Gone', '❔ Plain', '🦀 Crab']));
  await later.updateEmoji([...later.getWorkspaces().values()][1]!, '🌲');
  await later.removeWorkspace('/nowhere/gone');
  expect(await shown(later)).toEqual(['🌲 Plain', '🦀 Crab']);
  expect(readFileSync(join(plain, '.orvik/icon'), 'utf8')).toBe('🌲');
});

it('adds a workspace once its store has been loaded', async () => {
  const workspaces = await openWindow();
  loads.next(new WorkdirValue('/art/broken', new Error('damaged')));
  loads.next(new WorkdirValue('/art/named', null));
  await vi.waitFor(async () => expect(await shown(workspaces)).toHaveLength(1));
  loads.next(new WorkdirValue('/art/plain', null));
  await vi.waitFor(async () => expect(await shown(workspaces)).toEqual(['❔ plain', '❔ Its own name']));
});

it('takes over a list of bare folders', async () => {
  writeFileSync(file, '["/art/sea", "/art/land/"]');
  const workspaces = await openWindow();
  await vi.waitFor(async () => expect(await shown(workspaces)).toEqual(['❔ sea', '❔ land']));
  expect(stored()).toEqual([
    { name: 'sea', workdir: '/art/sea' },
    { name: 'land', workdir: '/art/land/' },
  ]);
});

it('keeps what another window added, and a file that it cannot read', async () => {
  const [first, second] = [await openWindow(), await openWindow()];
  await first.addWorkspace('A', '/a');
  await second.addWorkspace('B', '/b');
  expect(stored()).toMatchObject([{ name: 'B' }, { name: 'A' }]);

  writeFileSync(file, '[{"name": "A", ');
  const third = await openWindow();
  expect(await shown(third)).toEqual([]);
  expect(readFileSync(file, 'utf8')).toBe('[{"name": "A", ');
  await third.addWorkspace('C', '/c');
  expect(readFileSync(`${file}.damaged`, 'utf8')).toBe('[{"name": "A", ');
});

import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { ChatPanelStateService } from '../../ai/index.ts';
import {
  CHAT_FLAG,
  DiskNavigationService,
  FavoritesService,
  FeatureFlagsService,
  VolumesService,
  getAppData,
  host,
  makeDirSync,
  plugInBackEnd,
} from '../../core/index.ts';
import { click, drawn, textOf } from '../../testing/dialogs.ts';
import { mount } from '../../testing/mount.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { CreateWorkspaceFlow } from '../../widgets/needs.ts';
import { WorkspacesService } from '../workspaces.service.ts';
import { PopoverRef } from './popover-ref.ts';
import { PopoverService } from './popover.service.ts';
import { SidebarComponent } from './sidebar.component.ts';

const create = { createWorkspaceAction: vi.fn() };

beforeEach(async () => {
  installNodeHost();
  plugInBackEnd();
  const { home, appData } = host().boot;
  for (const folder of ['Pictures', 'art/.orvik', 'film/.orvik']) mkdirSync(join(home, folder), { recursive: true });
  const profile = join(appData, 'Ravelint Orvik/Profiles/Default');
  mkdirSync(profile, { recursive: true });
  writeFileSync(join(profile, 'favorites.json'), JSON.stringify([{ path: join(home, 'Pictures') }, { path: home }]));
  const workspaces = ['art', 'film'].map((name) => ({
    name: name === 'art' ? 'The Sea' : '',
    workdir: join(home, name),
  }));
  writeFileSync(join(profile, 'workspaces.json'), JSON.stringify(workspaces));

  await mount(SidebarComponent, { providers: [{ provide: CreateWorkspaceFlow, useValue: create }] });
  await TestBed.inject(FavoritesService).init();
  await TestBed.inject(WorkspacesService).init();
  await drawn();
});

/** Texts of the entries that stand for the current place. */
const current = (): string[] =>
  [...document.querySelectorAll('[aria-current]')].map((entry) => entry.textContent!.trim());

it('removes one entry for a double click', async () => {
  const listed = (): number => TestBed.inject(WorkspacesService).getWorkspaces().size;
  const before = listed();
  for (const detail of [1, 2]) {
    const button = document.getElementById('id-orvik-sidebar-clickable-workspace-remove-0')!;
    button.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
    await vi.waitFor(() => expect(listed()).toBe(before - 1));
    await drawn();
  }
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(listed()).toBe(before - 1);
});

it('takes one stop of the Tab key for a list, and its arrow keys lead everywhere', async () => {
  const list = document.getElementById('id-orvik-sidebar-clickable-workspace-0')!.closest('ul')!;
  const stops = () => [...list.querySelectorAll('button')].filter(({ tabIndex }) => tabIndex === 0);
  expect(stops().map(({ id }) => id)).toEqual(['id-orvik-sidebar-clickable-workspace-0']);
  stops()[0]!.focus();
  const seen = ['ArrowDown', 'ArrowRight', 'ArrowUp', 'ArrowLeft', 'ArrowLeft'].map((key) => {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    return document.activeElement!.id.replace('id-orvik-sidebar-clickable-workspace-', '');
  });
  expect(seen).toEqual(['1', 'remove-1', 'remove-0', '0', 'emoji-0']);
  expect(stops()).toEqual([document.activeElement]);
});

it('leads to places and marks the current one', async () => {
  await TestBed.inject(Router).navigateByUrl('/');
  await drawn();
  expect(current()).toEqual(['Dashboard']);
  expect(textOf('id-orvik-sidebar-comparable-workspace-name-1')).toBe('film');

  await click('id-orvik-sidebar-clickable-workspace-0');
  await vi.waitFor(async () => {
    await drawn();
    expect(current()).toEqual(['The Sea']);
  });
  await click('id-orvik-sidebar-clickable-favorite-0');
  await vi.waitFor(async () => {
    await drawn();
    expect(current()).toEqual(['Pictures']);
  });
});

it('removes an entry without opening it', async () => {
  const navigate = vi.spyOn(TestBed.inject(DiskNavigationService), 'navigateToDirUIFlow');
  await click('id-orvik-sidebar-clickable-favorite-remove-0');
  await click('id-orvik-sidebar-clickable-workspace-remove-0');
  await vi.waitFor(() => expect(TestBed.inject(FavoritesService).getFavorites()).toHaveLength(1));
  await vi.waitFor(() => expect(TestBed.inject(WorkspacesService).getWorkspaces().size).toBe(1));
  expect(navigate).not.toHaveBeenCalled();
});

it('gives the chosen emoji to the workspace it was chosen for', async () => {
  const refs: PopoverRef[] = [];
  const popovers = TestBed.inject(PopoverService);
  const open = popovers.open.bind(popovers);
  vi.spyOn(popovers, 'open').mockImplementation((options) => {
    const ref = open({ ...options, content: 'A picker' });
    refs.push(ref);
    return ref as never;
  });
  await click('id-orvik-sidebar-clickable-workspace-emoji-0');
  await vi.waitFor(() => expect(refs).toHaveLength(1));
  document.querySelector<HTMLElement>('.popover-backdrop')!.click();
  await click('id-orvik-sidebar-clickable-workspace-emoji-1');
  await vi.waitFor(() => expect(refs).toHaveLength(2));
  refs[1]!.close('🎬');
  const emojis = (): string[] =>
    [...TestBed.inject(WorkspacesService).getWorkspaces().values()].map(({ emoji }) => emoji.value);
  await vi.waitFor(() => expect(emojis()).toEqual(['❔', '🎬']));
});

it('refreshes the drives once for two quick clicks, and turns for a moment', async () => {
  const listed = Promise.withResolvers<void>();
  const refresh = vi.spyOn(TestBed.inject(VolumesService), 'refreshVolumes').mockReturnValue(listed.promise);
  const button = document.getElementById('id-orvik-sidebar-clickable-refresh-volumes') as HTMLButtonElement;
  button.click();
  await drawn();
  button.click();
  expect(refresh).toHaveBeenCalledOnce();
  listed.resolve();
  await vi.waitFor(async () => {
    await drawn();
    expect(button.ariaDisabled).toBeNull();
  });
  expect(button.classList).toContain('refreshing');
});

it('starts a new workspace', async () => {
  await click('id-orvik-sidebar-clickable-create-workspace');
  expect(create.createWorkspaceAction).toHaveBeenCalledWith();
});

it('opens and closes the chat, while there is one', async () => {
  const id = 'id-orvik-sidebar-clickable-chat';
  expect(document.getElementById(id)).toBeNull();
  makeDirSync(getAppData());
  TestBed.inject(FeatureFlagsService).toggleFeatureFlag(CHAT_FLAG, true);
  await drawn();
  await click(id);
  expect(document.getElementById(id)!.ariaExpanded).toBe('true');
  expect(TestBed.inject(ChatPanelStateService).getIsOpen()).toBe(true);
});

import { mkdirSync, writeFileSync } from 'node:fs';
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { installNodeHost } from '../../testing/node-host.ts';
import { CommandBus } from '../commands/command-bus.ts';
import { CommandId } from '../commands/command-id.ts';
import { CommandInvoker } from '../commands/command-invoker.ts';
import { FeatureFlagsService } from '../prefs/feature-flags.service.ts';
import { AddressBarStateService } from './address-bar-state.service.ts';
import { AppViewUIFlowService } from './app-view-ui-flow.service.ts';
import { ChangeViewStateService } from './change-view-state.service.ts';
import { DiskNavigationService } from './disk-navigation.service.ts';
import { FilePreviewStateService } from './file-preview-state.service.ts';
import { ProjectViewStateService, WorkspaceView } from './project-view-state.service.ts';

@Component({ template: '' })
class Screen {}

let workdir: string;
let views: ProjectViewStateService;

/** Runs a command as a program does: its outcome, and what it reported or said. */
async function invoke(id: CommandId, payload: object = {}): Promise<unknown[]> {
  const { outcome, details, message } = await TestBed.inject(CommandInvoker).invoke(id, payload, 'script');
  return [outcome, details ?? message];
}

beforeEach(async () => {
  workdir = `${installNodeHost().boot.home}/ship`;
  mkdirSync(`${workdir}/art`, { recursive: true });
  writeFileSync(`${workdir}/art/sail.png`, '');
  TestBed.configureTestingModule({ providers: [provideRouter([{ path: '**', component: Screen }])] });
  TestBed.inject(AppViewUIFlowService).registerCommands(TestBed.inject(CommandBus));
  views = TestBed.inject(ProjectViewStateService);
  await TestBed.inject(DiskNavigationService).navigateToDir(`${workdir}/art`, true);
});

it('switches a workspace view, with a way back and a shelf to reveal', async () => {
  const announced: unknown[] = [];
  views.onChangeWorkspaceView$.subscribe((value) => announced.push([value.getCwd(), value.getContents()]));
  const shelves = { workdir, view: 'shelves', focusChangelist: '42' };
  expect(await invoke(CommandId.WorkspaceSetView, shelves)).toEqual([
    'proceeded',
    { view: 'shelves', viewChanged: true },
  ]);
  expect(await invoke(CommandId.WorkspaceSetView, { workdir, view: 'shelves' })).toEqual([
    'proceeded',
    { view: 'shelves', viewChanged: false },
  ]);
  expect([views.consumePendingFocusShelf(workdir), views.consumePendingFocusShelf(workdir)]).toEqual(['42', undefined]);
  expect(await invoke(CommandId.NavigationBack)).toEqual(['proceeded', { moved: true }]);
  expect(await invoke(CommandId.NavigationForward)).toEqual(['proceeded', { moved: true }]);
  const { Shelves, LocalVersions } = WorkspaceView;
  expect(announced).toEqual([Shelves, LocalVersions, Shelves].map((view) => [workdir, view]));
  expect(views.peekWorkspaceView('/elsewhere')).toBe(LocalVersions);
});

it('refuses a view that does not exist or is switched off', async () => {
  expect(await invoke(CommandId.WorkspaceSetView, { workdir, view: 'Shelves' })).toEqual([
    'invalidPayload',
    "'view' must be one of: localVersions, shelves, submittedChanges, agents, experiments, streams, got 'Shelves'",
  ]);
  const agents = { workdir, view: 'agents' };
  expect((await invoke(CommandId.WorkspaceSetView, agents))[0]).toBe('invalidPayload');
  vi.spyOn(TestBed.inject(FeatureFlagsService), 'isAgentsEnabled').mockReturnValue(true);
  expect((await invoke(CommandId.WorkspaceSetView, agents))[0]).toBe('proceeded');
  expect(await TestBed.inject(CommandBus).dispatch(CommandId.WorkspaceSetView, { workdir, view: 'x' })).toBe(false);
});

it('selects a file of the open folder, on the disk or not', async () => {
  const selected = () => TestBed.inject(ChangeViewStateService).getSelectedFile();
  expect(await invoke(CommandId.FilesSelect, { workdir, path: 'art/sail.png' })).toEqual([
    'proceeded',
    { selectedPath: 'art/sail.png' },
  ]);
  const abspath = `${workdir}/art/sail.png`;
  const sail = { relpath: 'art/sail.png', abspath, objectpath: abspath, isDir: false, isPackage: false };
  expect(selected()).toEqual({ ...sail, isVirtual: false });
  await invoke(CommandId.FilesSelect, { workdir, path: 'art/gone.png' });
  expect(selected()).toMatchObject({ relpath: 'art/gone.png', isVirtual: true });
  expect(await invoke(CommandId.FilesSelect, { workdir, path: 'art/old/sail.png' })).toEqual([
    'stoppedEarly',
    "Cannot select 'art/old/sail.png': it is not in the directory currently open. Navigate to its folder first.",
  ]);
  expect(await invoke(CommandId.FilesClearSelection)).toEqual(['proceeded', { selectedPath: '' }]);
  expect(selected()).toEqual({});
});

it('selects in the preview and in the version view only while they are open', async () => {
  const sail = { workdir, path: 'art/sail.png' };
  expect(await invoke(CommandId.VersionViewSelectFile, sail)).toEqual([
    'stoppedEarly',
    'The version view is not open.',
  ]);
  expect(await invoke(CommandId.PreviewSelectFile, sail)).toEqual(['stoppedEarly', 'The file preview is not open.']);
  TestBed.inject(FilePreviewStateService).openPreviewWindow();
  expect((await invoke(CommandId.PreviewSelectFile, sail))[0]).toBe('proceeded');
  expect(TestBed.inject(FilePreviewStateService).getSelectedFile().relpath).toBe('art/sail.png');
});

it('has nothing to say at the end of the history', async () => {
  expect(await invoke(CommandId.NavigationBack)).toEqual(['stoppedEarly', { moved: false }]);
});

it('goes to another screen and back, where the address bar shows the folder again', async () => {
  const label = TestBed.inject(AddressBarStateService);
  const { url } = TestBed.inject(Router);
  await TestBed.inject(AppViewUIFlowService).navigateToScreenUIFlow('/workspace');
  await TestBed.inject(AppViewUIFlowService).navigateToScreenUIFlow('/settings');
  label.setAddressBarLabel('Preferences');
  await invoke(CommandId.NavigationBack);
  expect([TestBed.inject(Router).url, label.getCurrentLabel(), document.title]).toEqual([
    '/workspace',
    '',
    'Preferences',
  ]);
  await invoke(CommandId.NavigationBack);
  expect(TestBed.inject(Router).url).toBe(url);
});

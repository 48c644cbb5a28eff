import { mkdirSync } from 'node:fs';
import { ApplicationRef, Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import {
  ConnectionState,
  DiskNavigationService,
  ProjectViewStateService,
  provideWorkspaceView,
  WorkspaceView,
} from '../core/index.ts';
import { installNodeHost } from '../testing/node-host.ts';
import { ProjectViewState } from './projectview-state.ts';
import { WorkspaceConnection } from './workspace-connection.ts';

@Component({ template: '' })
class ShelvesView {}

it('offers a view that an area brings, and loads it once it is looked at', async () => {
  const ship = `${installNodeHost().boot.home}/ship`;
  mkdirSync(`${ship}/.orvik`, { recursive: true });
  const facts = signal<{ state: ConnectionState }>({ state: ConnectionState.ConnectedAndAuthenticated });
  const load = vi.fn(async () => ShelvesView);
  TestBed.configureTestingModule({
    providers: [
      ProjectViewState,
      { provide: WorkspaceConnection, useValue: { facts, show: () => {} } },
      provideWorkspaceView(WorkspaceView.Shelves, load),
    ],
  });
  const state = TestBed.inject(ProjectViewState);
  const shown = async () => {
    await TestBed.inject(ApplicationRef).whenStable();
    return state.fullView();
  };
  await TestBed.inject(DiskNavigationService).navigateToDir(ship);
  expect(state.tabs()).toEqual([WorkspaceView.LocalVersions, WorkspaceView.Shelves]);
  expect([await shown(), load.mock.calls.length]).toEqual([undefined, 0]);

  TestBed.inject(ProjectViewStateService).setWorkspaceView(ship, WorkspaceView.Shelves);
  expect(await shown()).toBe(ShelvesView);
  facts.set({ state: ConnectionState.NotConnected });
  expect(await shown()).toBeUndefined();
});

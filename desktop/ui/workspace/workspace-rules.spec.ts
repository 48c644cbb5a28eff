import { ConnectionState, type DiskNavigation, emptyNavigation, WorkspaceView } from '../core/index.ts';
import { isActiveWorkspaceCwd, movedToOtherWorkspace } from '../widgets/active-workspace.ts';
import { connectionTexts, getStatusTooltip } from './connection-display.ts';
import { getActiveWorkspaceView, getWorkspaceViewOrder } from './workspace-tabs.ts';

const folder: DiskNavigation = { ...emptyNavigation(), absPath: '/home' };
const inside = (workspacePath: string, workspaceRelPath = '.'): DiskNavigation => ({
  absPath: `${workspacePath}/${workspaceRelPath}`,
  isInWorkspace: true,
  workspacePath,
  workspaceRelPath,
});

it.each([
  [folder, folder, false],
  [folder, inside('/a'), true],
  [inside('/a'), inside('/a', 'art'), false],
  [inside('/a'), inside('/b'), true],
  [inside('/a'), folder, false],
])('tells a move to another workspace from one within', (previous, next, moved) => {
  expect(movedToOtherWorkspace(previous, next)).toBe(moved);
});

it('takes events of exactly the shown workspace', () => {
  expect(['/a', '/a/', '/A', ''].map((cwd) => isActiveWorkspaceCwd(cwd, inside('/a')))).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect(isActiveWorkspaceCwd('', folder)).toBe(false);
});

const { LocalVersions, Shelves, SubmittedChanges, Agents, Experiments, Streams } = WorkspaceView;
const { Connected, ConnectedAndAuthenticated, NoClient } = ConnectionState;
const all = [Shelves, SubmittedChanges, Agents, Experiments, Streams];

it.each([
  { connection: Connected, agentsEnabled: true, available: all, tabs: [LocalVersions], offline: all.slice(3, 4) },
  { connection: NoClient, agentsEnabled: true, available: all, tabs: [LocalVersions], offline: all.slice(3, 4) },
  {
    connection: NoClient,
    isXQWorkspace: true,
    agentsEnabled: true,
    available: all,
    tabs: [LocalVersions, SubmittedChanges],
    offline: [SubmittedChanges, Experiments],
  },
  {
    connection: ConnectedAndAuthenticated,
    agentsEnabled: true,
    available: all,
    tabs: [LocalVersions, Shelves, SubmittedChanges, Agents],
    offline: all,
  },
  {
    connection: ConnectedAndAuthenticated,
    agentsEnabled: false,
    available: all,
    tabs: [LocalVersions, Shelves, SubmittedChanges],
    offline: [Shelves, SubmittedChanges, Experiments, Streams],
  },
  { connection: ConnectedAndAuthenticated, agentsEnabled: true, available: [], tabs: [LocalVersions], offline: [] },
])('offers tabs $tabs with connection $connection', ({ tabs, offline: shown, isXQWorkspace = false, ...others }) => {
  const conditions = { isXQWorkspace, ...others };
  expect(getWorkspaceViewOrder(conditions)).toEqual(tabs);
  expect(all.filter((view) => getActiveWorkspaceView(view, conditions) === view)).toEqual(shown);
});

it('shows of a connection what is sure', () => {
  const whose = { client: 'mira-salt', user: 'mira', port: 'forge:1666', stream: '' };
  const facts = { ...whose, state: ConnectionState.NotConnected, errorMessage: undefined, isXQWorkspace: false };
  expect(connectionTexts(facts)).toEqual([]);
  expect(connectionTexts({ ...facts, isXQWorkspace: true })).toEqual(['mira', 'forge:1666']);
  expect(connectionTexts({ ...facts, state: ConnectedAndAuthenticated })).toEqual(['mira-salt']);
  expect(getStatusTooltip({ ...facts, state: Connected })).toBe('Signed out');
  expect(getStatusTooltip({ ...facts, state: Connected, errorMessage: 'No route' })).toBe('No route');
});

import { installNodeHost } from '../testing/node-host.ts';
import {
  CreateWorkspaceMode,
  type CreateWorkspaceSession,
  resolveSessionTargetPath,
  workspaceStorePath,
} from './create-workspace-model.ts';
import {
  maxWorkspaceNameLengthFor,
  validateCreateWorkspaceSession,
  validateWorkspaceName,
} from './create-workspace-validation.ts';
import { generateWorkspaceName } from './workspace-name.ts';

const { New, Existing, Template, Single } = CreateWorkspaceMode;
const onWindows = () => void installNodeHost({ boot: { platform: 'win32' } });

beforeEach(() => void installNodeHost({ boot: { platform: 'linux' } }));

const illegal = 'Illegal characters in workspace name.';
const notOnWindows = 'Workspace name contains characters that are not allowed on Windows.';
const tooLong = (limit: number) => `Workspace name must be ${limit} characters or fewer given the chosen location.`;

it('refuses names that would lead elsewhere or that a server or the system cannot take', () => {
  const refused = (names: string[]) => names.map((name) => validateWorkspaceName(name, '/art', true)?.message);
  expect(refused(['a@b', 'a#', '*', '50%', 'a/b', 'a...b', '.', '..'])).toEqual(Array(8).fill(illegal));
  expect(refused(['a..b', '.art', 'a b', 'Größe', 'a:b', 'x'.repeat(255)])).toEqual(Array(6).fill(undefined));
  expect(refused(['', 'x'.repeat(256)])).toEqual([
    'Missing workspace name, please fill all necessary fields.',
    tooLong(255),
  ]);
  onWindows();
  expect(refused('<>:"\\|?'.split(''))).toEqual(Array(7).fill(notOnWindows));
});

it('leaves room for the folders above on Windows, when the name is part of the path', () => {
  onWindows();
  const limits = ['C:/Users/a', '', `C:/${'x'.repeat(156)}`].map((parent) => maxWorkspaceNameLengthFor(parent, true));
  expect(limits).toEqual([149, 160, 0]);
  expect(maxWorkspaceNameLengthFor('C:/Users/a', false)).toBe(255);
  expect(validateWorkspaceName('x'.repeat(149), 'C:/Users/a', true)).toBeUndefined();
  expect(validateWorkspaceName('x'.repeat(150), 'C:/Users/a', true)?.message).toBe(tooLong(149));
});

const complete: CreateWorkspaceSession = {
  mode: New,
  isNewOrvikWorkspace: true,
  hasClientAtLocation: false,
  isClassicDepotClient: false,
  name: 'harbour',
  parentDir: '/art',
  includeNameInPath: true,
  connection: { xqport: 'forge:1666', xquser: 'mira', connectionState: 2 },
  depotName: 'art',
  streamName: '//art/main',
};
const problemOf = (change: Partial<CreateWorkspaceSession>) => {
  const problem = validateCreateWorkspaceSession({ ...complete, ...change });
  return problem && `${problem.field}: ${problem.message}`;
};

it('names the first thing that a session lacks', () => {
  const connection = { xqport: '', xquser: '', connectionState: 2 } as const;
  const noDepot = { depotName: '', streamName: '' };
  const cases: [Partial<CreateWorkspaceSession>, string | undefined][] = [
    [{}, undefined],
    [{ name: '', parentDir: '' }, 'name: Missing workspace name, please fill all necessary fields.'],
    [{ parentDir: '' }, 'parentDir: Missing parent directory, please fill all necessary fields.'],
    [{ connection: undefined }, 'user: Invalid connection details, missing user.'],
    [{ connection }, 'user: Invalid connection details, missing user.'],
    [{ connection: { ...connection, xquser: 'mira' } }, 'port: Invalid connection details, missing port.'],
    [noDepot, 'depot: Invalid connection details, missing depot.'],
    [{ streamName: '' }, 'stream: Invalid connection details, missing stream.'],
    [{ mode: Template }, 'template: Invalid connection details, missing template.'],
    [{ mode: Template, template: 'mira-base', ...noDepot }, undefined],
    [{ hasClientAtLocation: true, ...noDepot }, undefined],
    [{ mode: Existing, parentDir: '', hasClientAtLocation: true }, undefined],
    [{ mode: Single, connection: undefined }, undefined],
    [
      { mode: Single, hasClientAtLocation: true },
      'parentDir: Local directory contains a XQ Workspace, please use different option or location.',
    ],
  ];
  expect(cases.filter(([change, problem]) => problemOf(change) !== problem)).toEqual([]);
});

it('refuses a folder that Windows programs could not work in', () => {
  onWindows();
  const folder = (length: number) => ({ includeNameInPath: false, parentDir: `C:/${'x'.repeat(length - 3)}` });
  expect(problemOf(folder(160))).toBeUndefined();
  expect(problemOf(folder(161))).toBe(
    'parentDir: Workspace path is too long. Choose a shorter parent directory or workspace name.',
  );
  expect(problemOf({ ...folder(161), mode: Existing, hasClientAtLocation: true })).toBeUndefined();
});

it('puts a workspace where the session says', () => {
  const target = (change: Partial<CreateWorkspaceSession>) => resolveSessionTargetPath({ ...complete, ...change });
  expect(target({})).toBe('/art/harbour');
  expect(target({ includeNameInPath: false, parentDir: '/art/' })).toBe('/art');
  expect(target({ mode: Existing, rootdir: '/clients/mira/' })).toBe('/clients/mira');
  expect(workspaceStorePath(complete)).toBe('/art/harbour/.orvik');
});

it('draws names that pass its own rules', () => {
  const names = Array.from({ length: 50 }, generateWorkspaceName);
  expect(names.filter((name) => !/^[A-Z][a-z]{2,13}-[a-z]{3,14}$/.test(name))).toEqual([]);
  expect(new Set(names).size).toBeGreaterThan(25);
});

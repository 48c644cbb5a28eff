import type { FileStatus } from '../../../app/shared/bridge.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { isLinked, isLinkedInClient } from './workspace-path.ts';

it.each([
  ['win32', 'C:\\art\\fleet\\a.txt', false, false],
  ['win32', 'C:\\art\\fleet\\link\\a.txt', true, true],
  ['win32', 'C:\\art\\a.txt', true, false],
  ['win32', 'C:\\art\\link\\a.txt', true, true],
  ['win32', 'D:\\art\\a.txt', true, false],
  ['win32', 'D:\\link\\deep\\a.txt', true, true],
  // The system knows one drive by both letters.
  ['win32', 'c:\\art\\fleet\\link\\a.txt', true, true],
  ['linux', '/art/fleet/link\\a.txt', false, false],
  ['linux', '/art/fleet/link/a.txt', true, true],
] as const)('knows on %s whether %s lies behind a link', async (platform, path, fromWorkspace, fromClient) => {
  const calls = {
    lstatMany: (paths: string[]) => paths.map((each) => ({ isSymbolicLink: each.endsWith('/link') }) as FileStatus),
    // All links lead to another folder of the same disk.
    realPath: (each: string) => each.replace(/^c:/, 'C:').replace(/^(\w:|).*\/link(?=\/)/, '$1/private'),
  };
  installNodeHost({ boot: { platform }, calls });
  const workdir = platform === 'win32' ? 'C:/art/fleet' : '/art/fleet';
  expect([await isLinked(workdir, path), await isLinkedInClient(workdir, path)]).toEqual([fromWorkspace, fromClient]);
});

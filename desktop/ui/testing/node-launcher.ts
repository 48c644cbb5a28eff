import { stat, readFile } from 'node:fs/promises';
import { basename, extname, join, resolve } from 'node:path';
import { runProcess, startProcess } from '../../app/shell/processes.ts';
import type { Launcher } from '../backend/index.ts';

/** The back end's road to the system inside the test's own process, without a page. */
export function nodeLauncher(changes: Partial<Launcher> = {}): Launcher {
  return {
    platform: process.platform,
    searchPath: process.env['PATH'] ?? '',
    run: runProcess,
    start: startProcess,
    stat: async (path) => {
      const status = await stat(path);
      return { isFile: status.isFile(), mode: status.mode };
    },
    readHead: async (path, count) => (await readFile(path)).toString('utf8', 0, count),
    joinNative: join,
    resolveNative: resolve,
    joinPath: (...parts) => join(...parts).replaceAll('\\', '/'),
    basename,
    extnameLower: (path) => extname(path).toLowerCase(),
    ...changes,
  };
}

import type { Report } from '../reply.ts';
import type { OnFile } from '../store/threads/tasks.ts';
import type { Work } from './agreement/work.ts';

/** Milliseconds between two lines. */
const pause = 100;

/** Reports files as the store handles them. */
export function progressOf({ paths, fromStore }: Work, report: Report): OnFile {
  let last = 0;
  return (path, done) => {
    if (Date.now() - last < pause) return;
    last = Date.now();
    report({ currentFile: paths.relative(fromStore(path) ?? path), progress: done });
  };
}

import type { Report } from '../reply.ts';
import type { OnFile } from '../store/keep.ts';
import type { Work } from './work.ts';

/** So many milliseconds pass between two lines: nobody reads faster. */
const pause = 100;

/** Tells of the files that the store works on. They are a part of all the work, which begins at `from`. */
export function progressOf({ paths, fromStore }: Work, report: Report, from = 0, part = 1): OnFile {
  let last = 0;
  return (path, done) => {
    if (Date.now() - last < pause) return;
    last = Date.now();
    report({ currentFile: paths.relative(fromStore(path)), progress: from + done * part });
  };
}

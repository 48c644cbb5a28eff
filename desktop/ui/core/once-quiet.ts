import { debounceTime, groupBy, mergeMap, type MonoTypeOperatorFunction } from 'rxjs';

const PAUSE_MS = 200;

/** Names a workspace once when nobody has told of it for a moment: many files are restored one after the other. */
export function onceQuiet(): MonoTypeOperatorFunction<string> {
  return (workdirs) =>
    workdirs.pipe(
      groupBy((workdir) => workdir),
      mergeMap((news) => news.pipe(debounceTime(PAUSE_MS))),
    );
}

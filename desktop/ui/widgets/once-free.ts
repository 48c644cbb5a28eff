import { debounceTime, filter, map, type MonoTypeOperatorFunction, of, switchMap, take } from 'rxjs';
import { AppState } from '../core/index.ts';

/**
 * Holds news back while a person waits for the window, and passes on only the last of them then. The store does one
 * thing after the other: whatever a view asks in between, the person waits for as well.
 */
export function onceFree<T>(): MonoTypeOperatorFunction<T> {
  return switchMap((news) => {
    if (AppState.isFree()) return of(news);
    return AppState.getAppStateSubject().pipe(
      // Between two steps of the same flow the window is free for less than a turn.
      debounceTime(0),
      filter(AppState.isFree),
      take(1),
      map(() => news),
    );
  });
}

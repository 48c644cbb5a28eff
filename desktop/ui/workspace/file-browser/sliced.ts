import { effect, type Signal, signal } from '@angular/core';
import { inSlices, type SlicedWork } from '../../backend/index.ts';

/** What long work finds out, done anew whenever a signal changes that it began with. The last result stays meanwhile. */
export function sliced<T>(begin: () => SlicedWork<T> | undefined): Signal<T | undefined> {
  const result = signal<T | undefined>(undefined);
  let latest: SlicedWork<T> | undefined;
  effect(() => {
    const work = begin();
    latest = work;
    if (!work) return result.set(undefined);
    void inSlices(work).then((found) => {
      if (work === latest) result.set(found);
    });
  });
  return result.asReadonly();
}

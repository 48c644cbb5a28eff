import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inSlices, sortedInSlices } from './slices.ts';

test('sorts like the engine does, and leaves equals in their order', async () => {
  for (const length of [0, 1, 499, 500, 501, 4321]) {
    const items = Array.from({ length }, (_, place) => ({ key: (place * 7919) % 97, place }));
    const byKey = (a: { key: number }, b: { key: number }): number => a.key - b.key;
    assert.deepEqual(await inSlices(sortedInSlices(items, byKey)), items.toSorted(byKey));
  }
});

test('lets others have a turn while it works', async () => {
  let turns = 0;
  const others = setInterval(() => turns++);
  const busy = (): void => {
    for (const end = performance.now() + 5; performance.now() < end;);
  };
  const result = await inSlices(
    (function* () {
      for (let i = 0; i < 12; i++) yield busy();
      return 'done';
    })(),
  );
  clearInterval(others);
  assert.equal(result, 'done');
  assert.ok(turns > 0);
});

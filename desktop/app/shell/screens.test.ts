import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Rect } from './app-window.ts';
import { reachable } from './screens.ts';

const rect = (x: number, y: number, width: number, height: number): Rect => ({ x, y, width, height });

test('a window comes back to its side of the screen, and moves only where it must', () => {
  const withPanel = [rect(0, 0, 1600, 960)];
  const two = [rect(1600, 0, 1600, 960), rect(0, 0, 1600, 960)];
  for (const [what, saved, scale, screens, shown] of [
    ['a right half under a panel', rect(800, 0, 800, 1000), 1, withPanel, rect(800, 0, 800, 960)],
    ['a left half under a panel', rect(0, 0, 800, 1000), 1, withPanel, rect(0, 0, 800, 960)],
    ['larger than the screen', rect(100, 50, 1700, 1000), 1, withPanel, rect(0, 0, 1600, 960)],
    ['buttons outside', rect(1000, 100, 700, 600), 1, withPanel, rect(900, 100, 700, 600)],
    ['another corner outside', rect(-200, 500, 700, 600), 1, withPanel, rect(-200, 500, 700, 600)],
    ['the right half of the left screen', rect(400, 0, 400, 500), 2, two, rect(400, 0, 400, 480)],
    ['the left half of the right screen', rect(800, 0, 400, 500), 2, two, rect(800, 0, 400, 480)],
    ['new on a magnified screen', rect(2000, 280, 800, 400), 2, two, rect(800, 40, 800, 400)],
  ] as const)
    assert.deepEqual(reachable(saved, scale, screens), shown, what);
});

import { rowHeight, topsOf } from './row-heights.ts';
import { stretched } from './version-graph.ts';

const changes = (count: number): string[] => Array.from({ length: count }, (_, i) => `${i + 95}`);

it.each([
  { count: 0, room: 176, height: 68 },
  { count: 1, room: 20, height: 68 },
  { count: 2, room: 380, height: 68 },
  { count: 2, room: 176, height: 88 },
  { count: 9, room: 242, height: 128 },
  { count: 9, room: 176, height: 128 },
  { count: 3, room: 20, height: 128 },
])('a row with $count changelists and $room px for them is $height px tall', ({ count, room, height }) => {
  expect(rowHeight(changes(count), room)).toBe(height);
});

it('draws the graph as tall as its rows, and stretches it only below a version', () => {
  const graph = { source: '', markup: '<svg></svg>', rows: ['c', 'b', 'a'], versionPadding: [40, 54, 54] };
  const partsFor = (heights: number[]): string[] =>
    [...stretched(graph, heights).matchAll(/height="(\d+)" viewBox="0 (\d+) 54 (\d+)"/g)].map((part) =>
      part.slice(1).join(' '),
    );
  expect(stretched(graph, [68, 68, 108])).toBe(graph.markup);
  // Shown height, where the part begins in the drawing, and its height there.
  expect(partsFor([108, 68, 88])).toEqual(['52 0 52', '40 52 1', '152 52 152']);
  expect(topsOf([108, 68, 88])).toEqual([0, 108, 176, 264]);
});

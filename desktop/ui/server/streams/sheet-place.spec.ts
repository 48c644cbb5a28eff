import { clampPan, stepInto, zoomAt } from './sheet-place.ts';

const window = { width: 800, height: 600 };

it('keeps a large sheet behind the whole window, and a small one in its middle', () => {
  const sheet = { width: 2000, height: 300 };
  expect([40, -700, -1500].map((x) => clampPan({ x, y: 999, zoom: 1 }, window, sheet))).toEqual([
    { x: 0, y: 150, zoom: 1 },
    { x: -700, y: 150, zoom: 1 },
    { x: -1200, y: 150, zoom: 1 },
  ]);
});

it('zooms around the pointer, as far as people can still read', () => {
  const place = { x: -100, y: 50, zoom: 1 };
  const zoomed = zoomAt(place, { x: 300, y: 250 }, 1.5);
  // The same spot of the sheet is at the pointer before and after.
  expect([(300 - zoomed.x) / zoomed.zoom, (250 - zoomed.y) / zoomed.zoom]).toEqual([400, 200]);
  expect([0.01, 100].map((factor) => zoomAt(place, { x: 0, y: 0 }, factor).zoom)).toEqual([0.25, 2]);
});

it('moves only what lies outside', () => {
  const steps = [
    [10, 90],
    [-30, 20],
    [90, 130],
  ].map((span) => stepInto(span as [number, number], [0, 100]));
  expect(steps).toEqual([0, 54, -54]);
});

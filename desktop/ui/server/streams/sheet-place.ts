/** Where a large sheet lies behind the window through which people look at it. */
export interface SheetPlace {
  x: number;
  y: number;
  zoom: number;
}

export interface Size {
  width: number;
  height: number;
}

interface Point {
  x: number;
  y: number;
}

const SMALLEST_ZOOM = 0.25;
const LARGEST_ZOOM = 2;

/** Keeps the sheet's edges out of the window; a sheet that is smaller than the window stays in its middle. */
export function clampPan({ x, y, zoom }: SheetPlace, window: Size, sheet: Size): SheetPlace {
  return {
    x: clampPanAxis(x, window.width - sheet.width * zoom),
    y: clampPanAxis(y, window.height - sheet.height * zoom),
    zoom,
  };
}

const clampPanAxis = (pan: number, slack: number): number =>
  slack >= 0 ? slack / 2 : Math.min(0, Math.max(slack, pan));

/** Makes everything larger or smaller, while what is at the point stays there. */
export function zoomAt({ x, y, zoom }: SheetPlace, at: Point, factor: number): SheetPlace {
  const next = Math.min(LARGEST_ZOOM, Math.max(SMALLEST_ZOOM, zoom * factor));
  const ratio = next / zoom;
  return { x: at.x - (at.x - x) * ratio, y: at.y - (at.y - y) * ratio, zoom: next };
}

/** Brings a point of the sheet into the middle of the window, at its natural size. */
export const centreOn = (point: Point, window: Size): SheetPlace => ({
  x: window.width / 2 - point.x,
  y: window.height / 2 - point.y,
  zoom: 1,
});

const DISTANCE_FROM_EDGE = 24;

/** How far something from one place to another must move to lie well inside the given ends. */
export function stepInto([from, to]: [number, number], [start, end]: [number, number]): number {
  if (from < start) return start - from + DISTANCE_FROM_EDGE;
  return to > end ? end - to - DISTANCE_FROM_EDGE : 0;
}

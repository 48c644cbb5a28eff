/// <reference lib="dom" />

/**
 * Adds edges for resizing to a window without the system's frame. Injected into the page as source text, so it can
 * refer to nothing but its arguments and browser globals.
 */
export function addEdges(
  minimum: { width: number; height: number },
  place: (x: number, y: number, width: number, height: number) => void,
): void {
  const sides = {
    n: ['ns', 'inset: 0 8px auto 8px; height: 4px'],
    s: ['ns', 'inset: auto 8px 0 8px; height: 4px'],
    w: ['ew', 'inset: 8px auto 8px 0; width: 4px'],
    e: ['ew', 'inset: 8px 0 8px auto; width: 4px'],
    nw: ['nwse', 'inset: 0 auto auto 0; width: 8px; height: 8px'],
    se: ['nwse', 'inset: auto 0 0 auto; width: 8px; height: 8px'],
    ne: ['nesw', 'inset: 0 0 auto auto; width: 8px; height: 8px'],
    sw: ['nesw', 'inset: auto auto 0 0; width: 8px; height: 8px'],
  };
  const edges = Object.entries(sides).map(([side, [cursor, position]]) => {
    const edge = document.createElement('div');
    edge.style.cssText = `position: fixed; z-index: 2147483647; touch-action: none; cursor: ${cursor}-resize; ${position}`;
    edge.onpointerdown = (down) => {
      const [left, top, width, height] = [screenX, screenY, outerWidth, outerHeight];
      const pulled = (start: number, least: number, far: string, near: string, by: number): number =>
        Math.max(least, start + (side.includes(far) ? by : side.includes(near) ? -by : 0));
      edge.setPointerCapture(down.pointerId);
      edge.onpointermove = (move) => {
        const wide = pulled(width, minimum.width, 'e', 'w', move.screenX - down.screenX);
        const high = pulled(height, minimum.height, 's', 'n', move.screenY - down.screenY);
        const x = side.includes('w') ? left + width - wide : left;
        place(x, side.includes('n') ? top + height - high : top, wide, high);
      };
      edge.onpointerup = edge.onpointercancel = () => (edge.onpointermove = null);
    };
    return edge;
  });
  /** A maximized window can't be resized. */
  const fit = (): void => {
    const full = outerWidth >= screen.availWidth && outerHeight >= screen.availHeight;
    for (const edge of edges) edge.hidden = full;
  };
  addEventListener('resize', fit);
  addEventListener('DOMContentLoaded', () => {
    document.documentElement.append(...edges);
    fit();
  });
}

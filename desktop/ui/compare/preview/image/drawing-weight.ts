/** What a drawing names elsewhere in itself: shapes to repeat, patterns, masks, filters. */
const reference = /^#(.+)$|url\(\s*["']?#([^"')]+)/;

/** How many elements the browser has to deal with once it has followed every reference of a drawing. */
export function weighDrawing(text: string): number {
  const drawing = new DOMParser().parseFromString(text, 'image/svg+xml');
  const weights = new Map<Element, number>();
  const weigh = (element: Element): number => {
    const known = weights.get(element);
    if (known !== undefined) return known;
    // What leads back to itself is not drawn.
    weights.set(element, 0);
    let weight = 1;
    for (const child of element.children) weight += weigh(child);
    for (const { value } of element.attributes) {
      const [, whole, part] = reference.exec(value) ?? [];
      const target = drawing.getElementById(whole ?? part ?? '');
      if (target) weight += weigh(target);
    }
    weights.set(element, weight);
    return weight;
  };
  return weigh(drawing.documentElement);
}

const HEAVIEST = 1_000_000;

/** A few lines can ask for more shapes than any window could draw. */
export const isTooHeavy = (text: string): boolean => weighDrawing(text) > HEAVIEST;

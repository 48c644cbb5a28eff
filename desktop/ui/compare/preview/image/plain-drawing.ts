/** More than this nobody draws by hand, and no icon needs it. */
export const MOST_PLAIN_BYTES = 64 * 1024;

const elements = new Set('svg g title desc path rect circle ellipse line polyline polygon'.split(' '));
const attributes = new Set(
  [
    'xmlns version id role viewBox preserveAspectRatio width height x y x1 y1 x2 y2 cx cy r rx ry d points transform',
    'fill fill-rule fill-opacity stroke stroke-width stroke-linecap stroke-linejoin stroke-miterlimit stroke-opacity',
  ].flatMap((names) => names.split(' ')),
);

/**
 * A drawing that is nothing but shapes in plain colours, each drawn once, as the window may draw it. Whatever else there
 * is (references, styles, filters, other drawings) can keep a window busy for good in a few lines.
 */
export function plainDrawing(text: string): string | undefined {
  // A document type can name texts that grow without end as they are read.
  if (text.length > MOST_PLAIN_BYTES || text.includes('<!DOCTYPE')) return undefined;
  const { documentElement: root } = new DOMParser().parseFromString(text, 'image/svg+xml');
  const isPlain = (element: Element): boolean =>
    elements.has(element.localName) &&
    [...element.attributes].every(
      ({ name, value }) => attributes.has(name) && (name === 'transform' || !/[(\\]/.test(value)),
    );
  // Written anew, it means to every reader what it meant here.
  return [root, ...root.querySelectorAll('*')].every(isPlain) ? new XMLSerializer().serializeToString(root) : undefined;
}

export interface PictureSize {
  width: number;
  height: number;
}

/** The size that a drawing wants, in pixels. */
export async function sizeOfDrawing(text: string): Promise<PictureSize | undefined> {
  const [root] = /^<svg\b(?:"[^"]*"|'[^']*'|[^>"'])*>/.exec(text.slice(text.indexOf('<svg'))) ?? [];
  if (!root) return undefined;
  const measures = root.match(/\s(?:width|height)\s*=\s*(?:"[^"]*"|'[^']*')/g) ?? [];
  const [box, width, height] =
    /\sviewBox\s*=\s*["']\s*[^\s,]+[\s,]+[^\s,]+[\s,]+([\d.]+)[\s,]+([\d.]+)/.exec(root) ?? [];
  // Without a size a pixel is one step of its own coordinates.
  if (box && !measures.length) return { width: Math.round(Number(width)), height: Math.round(Number(height)) };
  // The window knows all units. It measures the outermost element alone, with nothing in it.
  const picture = new Image();
  const viewBox = box ? ` viewBox="0 0 ${width} ${height}"` : '';
  const empty = `<svg xmlns="http://www.w3.org/2000/svg"${measures.join('')}${viewBox}/>`;
  picture.src = `data:image/svg+xml,${encodeURIComponent(empty)}`;
  await picture.decode();
  return { width: picture.naturalWidth, height: picture.naturalHeight };
}

/** Large enough to be true to any picture, small enough to be counted at once. */
const SAMPLE_EDGE = 512;
const HEIGHT = 64;
const USUAL_WIDTH = 200;
const GROUND = 'rgb(0 0 0 / 35%)';
/** Drawn over each other in this order. */
const channelColors = ['rgb(220 60 60 / 65%)', 'rgb(60 185 60 / 65%)', 'rgb(60 120 235 / 65%)'];

/** How often each value from 0 to 255 occurs, for red, green and blue. */
export type ChannelCounts = readonly [red: Uint32Array, green: Uint32Array, blue: Uint32Array];

export function countChannels(pixels: Uint8ClampedArray): ChannelCounts {
  const [red, green, blue] = [new Uint32Array(256), new Uint32Array(256), new Uint32Array(256)];
  for (let at = 0; at < pixels.length; at += 4) {
    red[pixels[at]!]!++;
    green[pixels[at + 1]!]!++;
    blue[pixels[at + 2]!]!++;
  }
  return [red, green, blue];
}

/** The highest bar. Pure black and pure white would dwarf all others, so they don't count. */
export const scaleOf = (counts: ChannelCounts): number =>
  Math.max(...counts.flatMap((channel) => [...channel.subarray(1, 255)]));

/**
 * A small copy of a picture to count, made beside the window's own work: counting a picture of 8192 pixels each way
 * takes 5 ms with it, 720 ms without. Vectors have none and are counted themselves.
 */
export async function takeSample(picture: HTMLImageElement): Promise<CanvasImageSource> {
  try {
    const content = await (await fetch(picture.src)).blob();
    return await createImageBitmap(content, { resizeWidth: SAMPLE_EDGE, resizeHeight: SAMPLE_EDGE });
  } catch {
    return picture;
  }
}

/** Counts a picture as it is shown; nothing when its pixels are out of reach. */
export function countPicture(picture: CanvasImageSource, filter: string): ChannelCounts | undefined {
  try {
    const context = new OffscreenCanvas(SAMPLE_EDGE, SAMPLE_EDGE).getContext('2d')!;
    context.filter = filter || 'none';
    context.drawImage(picture, 0, 0, SAMPLE_EDGE, SAMPLE_EDGE);
    return countChannels(context.getImageData(0, 0, SAMPLE_EDGE, SAMPLE_EDGE).data);
  } catch {
    return undefined;
  }
}

export function clearHistogram(canvas: HTMLCanvasElement): void {
  canvas.getContext('2d')?.clearRect(0, 0, canvas.width, canvas.height);
}

export function drawHistogram(canvas: HTMLCanvasElement, counts: ChannelCounts): void {
  canvas.width = canvas.clientWidth || USUAL_WIDTH;
  canvas.height = HEIGHT;
  const context = canvas.getContext('2d')!;
  context.fillStyle = GROUND;
  context.fillRect(0, 0, canvas.width, HEIGHT);
  const scale = scaleOf(counts);
  if (!scale) return;
  for (const [channel, bins] of counts.entries()) {
    context.fillStyle = channelColors[channel]!;
    context.beginPath();
    context.moveTo(0, HEIGHT);
    for (const [value, count] of bins.entries())
      context.lineTo((value / 255) * canvas.width, HEIGHT - HEIGHT * Math.min(count / scale, 1));
    context.lineTo(canvas.width, HEIGHT);
    context.closePath();
    context.fill();
  }
}

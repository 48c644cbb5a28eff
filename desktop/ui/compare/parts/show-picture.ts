/** The window stands still for seconds while it draws more, and has an end not far beyond. */
export const MOST_PIXELS = 64 * 2 ** 20;

/** What a comparison shows of a larger picture. */
const SMALL_EDGE = 2048;

/** Lets a picture that has loaded be seen. One that is too large is made smaller first, which holds nothing up. */
export async function showPicture(image: HTMLImageElement): Promise<void> {
  const { naturalWidth: width, naturalHeight: height, src } = image;
  if (width * height <= MOST_PIXELS) return image.classList.remove('undrawn');
  const scale = SMALL_EDGE / Math.max(width, height);
  const [resizeWidth, resizeHeight] = [width, height].map((length) => Math.max(1, Math.round(length * scale)));
  const content = await (await fetch(src)).blob();
  const small = await createImageBitmap(content, { resizeWidth, resizeHeight, resizeQuality: 'medium' });
  const canvas = new OffscreenCanvas(small.width, small.height);
  canvas.getContext('bitmaprenderer')!.transferFromImageBitmap(small);
  const address = URL.createObjectURL(await canvas.convertToBlob());
  image.addEventListener('load', () => URL.revokeObjectURL(address), { once: true });
  image.src = address;
}

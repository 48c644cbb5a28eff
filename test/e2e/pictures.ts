import type { Locator } from 'playwright-core';
import sharp from 'sharp';

/** A PNG of one colour, 40 points high. */
export const picture = (background: string, width = 60): Promise<Buffer> =>
  sharp({ create: { width, height: 40, channels: 3, background } })
    .png()
    .toBuffer();

/** Which of red, green and blue are bright in the middle of an element, as it stands on the screen. */
export async function middleOf(element: Locator): Promise<string> {
  const { data, info } = await sharp(await element.screenshot())
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  const at = (Math.floor(info.height / 2) * info.width + Math.floor(info.width / 2)) * 3;
  return [...data.subarray(at, at + 3)].map((value) => (value > 130 ? 1 : 0)).join('');
}

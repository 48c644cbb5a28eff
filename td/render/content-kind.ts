// oxlint-disable no-control-regex -- the beginnings of files are full of them
import { extname } from 'node:path';

/** What draws a file. */
export type ContentKind =
  | 'photo'
  | 'drawing'
  | 'bitmap'
  | 'icon'
  | 'mac-icon'
  | 'program'
  | 'layers'
  | 'phone-photo'
  | 'light'
  | 'page'
  | 'film'
  | 'odd-picture'
  | 'texture'
  | 'sound'
  | 'font'
  | 'blend'
  | 'scene';

/** Magic numbers. Files in the version store have no extension, and others a wrong one. */
const beginnings: [kind: ContentKind, start: RegExp][] = [
  ['photo', /^(\x89PNG\r\n|\xff\xd8\xff|GIF8|RIFF....WEBP|II[*+]\0|MM\0[*+]|....ftypavi[fs])/s],
  ['phone-photo', /^....ftyp(hei[cxms]|hev[cxms]|mif1|msf1)/s],
  ['sound', /^(....ftypM4[AB] |ID3|\xff[\xf2-\xfb]|fLaC|OggS|RIFF....WAVE|FORM....AIF)/s],
  ['film', /^(....(ftyp|moov|mdat|wide|free|skip)|\x1aE\xdf\xa3|RIFF....AVI |FLV\x01|\0\0\x01[\xb3\xba]|0&\xb2u)/s],
  ['bitmap', /^BM....\0\0\0\0/s],
  ['icon', /^\0\0[\x01\x02]\0[^\0]\0/],
  ['mac-icon', /^icns/],
  ['program', /^MZ/],
  ['layers', /^8BPS\0[\x01\x02]/],
  ['light', /^(#\?(RADIANCE|RGBE)|v\/1\x01)/],
  ['texture', /^DDS /],
  ['odd-picture', /^(\0\0\0\x0cjP {2}|\xff\x4f\xff\x51|P[1-7]\s)/],
  ['page', /^[^]{0,1000}%PDF-/],
  ['font', /^(\0\x01\0\0\0|OTTO|true\0|ttcf)/],
  ['scene', /^(glTF|Kaydara FBX Binary|ply\r?\n|PXR-USDC|#usda|# \.PCD)/],
  ['blend', /^BLENDER/],
  ['drawing', /^(\xef\xbb\xbf)?\s*(<\?xml[^>]*>\s*)?(<!--(?:(?!-->)[^])*-->\s*|<!DOCTYPE svg[^>]*>\s*)*<svg[\s>]/i],
];

/** For formats without a magic number. */
const extensions: Record<string, ContentKind> = {
  svg: 'drawing',
  tga: 'texture',
  pcx: 'odd-picture',
  mp3: 'sound',
  aac: 'sound',
  blend: 'blend',
  fbx: 'scene',
  obj: 'scene',
  gltf: 'scene',
  stl: 'scene',
  usdz: 'scene',
  pcd: 'scene',
};

export const extensionOf = (path: string): string => extname(path).slice(1).toLowerCase();

/** Needs the first bytes of the file, 4 KB or all there are, and its extension in lower case. */
export function contentKind(start: Buffer, extension: string): ContentKind | undefined {
  const text = start.toString('latin1');
  const found = beginnings.find(([, pattern]) => pattern.test(text));
  if (found) return found[0];
  return start.length && Object.hasOwn(extensions, extension) ? extensions[extension] : undefined;
}

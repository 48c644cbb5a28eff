import { open } from 'node:fs/promises';
import { contentKind, type ContentKind, extensionOf } from './content-kind.ts';
import type { Picture } from './picture.ts';

type Draw = (path: string, edge: number, ownPath: string) => Promise<Picture>;

/** Imported on demand. */
const drawers: Record<ContentKind, () => Promise<{ draw: Draw }>> = {
  photo: () => import('./photo.ts'),
  drawing: () => import('./drawing.ts'),
  bitmap: () => import('./bitmap.ts'),
  icon: () => import('./icon.ts'),
  'mac-icon': () => import('./mac-icon.ts'),
  program: () => import('./program.ts'),
  layers: () => import('./layers.ts'),
  'phone-photo': () => import('./phone-photo.ts'),
  light: () => import('./light.ts'),
  page: () => import('./page.ts'),
  film: () => import('./film.ts'),
  texture: () => import('./texture.ts'),
  'odd-picture': () => import('./odd-picture.ts'),
  sound: () => import('./sound.ts'),
  font: () => import('./font.ts'),
  blend: () => import('./blend.ts'),
  scene: () => import('./scene.ts'),
};

async function kindOf(path: string, ownPath: string): Promise<ContentKind | undefined> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4096), 0, 4096, 0);
    return contentKind(buffer.subarray(0, bytesRead), extensionOf(ownPath));
  } finally {
    await file.close();
  }
}

/** Kinds that a browser may decode when ffmpeg is missing or fails. */
const playable: readonly ContentKind[] = ['film', 'sound'];

/**
 * Renders a thumbnail with at most `edge` pixels on its longer side. Nothing for types without a picture, "playable"
 * when a browser should try.
 */
export async function drawFile(file: {
  path: string;
  ownPath: string;
  edge: number;
}): Promise<Picture | 'playable' | undefined> {
  const { path, ownPath, edge } = file;
  const kind = await kindOf(path, ownPath);
  if (!kind) return undefined;
  const { draw } = await drawers[kind]();
  return await draw(path, edge, ownPath).catch((error: unknown) => {
    if (playable.includes(kind)) return 'playable';
    throw error;
  });
}

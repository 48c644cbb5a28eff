import { createHash } from 'node:crypto';
import type { Stats } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { applicationIcon } from './application-icon.ts';
import type { DiskCache } from './disk-cache.ts';
import { type DrawingPool, extensionOf, type Picture } from './render/index.ts';

/** Part of the cache key: increase it when thumbnails are drawn differently. */
const drawingVersion = 4;
const largestSheet = 512;
const mostFailures = 10_000;
/** Milliseconds until a file that couldn't be drawn is tried again: perhaps the machine was only too busy. */
const failureLasts = 10 * 60_000;
/** Scenes of these types have their textures in files of their own, which can come after them. */
const scenesInParts = ['fbx', 'gltf', 'obj', 'usd', 'usda'];

export interface Answer {
  bytes: Uint8Array;
  /** Whether clients may cache it. */
  isFinal: boolean;
}

/** Finds the thumbnail of a file or folder, in the cache or by rendering it. */
export class Pictures {
  readonly #pool: Pick<DrawingPool, 'drawFile' | 'drawTypeIcon'>;
  readonly #cache: DiskCache;
  readonly #folderPicture: string;
  readonly #running = new Map<string, Promise<Answer | undefined>>();
  readonly #icons = new Map<string, Promise<Picture>>();
  readonly #failed = new Set<string>();

  constructor(needs: {
    pool: Pick<DrawingPool, 'drawFile' | 'drawTypeIcon'>;
    cache: DiskCache;
    folderPicture: string;
  }) {
    this.#pool = needs.pool;
    this.#cache = needs.cache;
    this.#folderPicture = needs.folderPicture;
  }

  /**
   * Fails only if the path doesn't exist. Nothing for a large preview of a type without a picture. For a content of the
   * version store, `ownPath` is the file's path in the workspace.
   */
  async find(path: string, edge: number, ownPath = path): Promise<Answer | undefined> {
    const facts = await stat(path);
    if (facts.isDirectory()) {
      const icon = await applicationIcon(path);
      return icon ? await this.find(icon, edge) : { bytes: await readFile(this.#folderPicture), isFinal: true };
    }
    if (!facts.isFile()) return await this.#typeIcon(ownPath, edge, true);
    const isInParts = scenesInParts.includes(extensionOf(ownPath));
    const name = nameOf([path, ownPath], facts, edge, isInParts ? await timesAround(ownPath) : []);
    const work =
      this.#running.get(name) ?? this.#ofFile(path, edge, ownPath, name).finally(() => this.#running.delete(name));
    this.#running.set(name, work);
    const answer = await work;
    return answer && { ...answer, isFinal: answer.isFinal && !isInParts };
  }

  async #ofFile(path: string, edge: number, ownPath: string, name: string): Promise<Answer | undefined> {
    if (this.#failed.has(name)) return await this.#typeIcon(ownPath, edge, false);
    const kept = await this.#cache.read(name);
    if (kept) return { bytes: kept, isFinal: true };
    let picture: Picture | undefined;
    try {
      picture = await this.#pool.drawFile(path, edge, ownPath);
    } catch {
      if (this.#failed.size >= mostFailures) this.#failed.clear();
      this.#failed.add(name);
      setTimeout(() => this.#failed.delete(name), failureLasts).unref();
      return await this.#typeIcon(ownPath, edge, false);
    }
    if (!picture) return await this.#typeIcon(ownPath, edge, true);
    this.#cache.write(name, picture.bytes).catch((error: Error) => this.#complain(error.message));
    return { bytes: picture.bytes, isFinal: true };
  }

  /** The icon of a file type. None for large previews, which then say that the file can't be shown. */
  async #typeIcon(path: string, edge: number, isFinal: boolean): Promise<Answer | undefined> {
    if (edge > largestSheet) return undefined;
    const extension = extensionOf(path).slice(0, 12);
    const name = `${extension}/${edge}`;
    if (!this.#icons.has(name)) this.#icons.set(name, this.#pool.drawTypeIcon(extension, edge));
    const icon = this.#icons.get(name)!;
    icon.catch(() => this.#icons.delete(name));
    return { bytes: (await icon).bytes, isFinal };
  }

  #hasComplained = false;

  /** Logs only the first failure, since a full disk fails for every thumbnail. */
  #complain(message: string): void {
    if (!this.#hasComplained) console.error(`Thumbnails can't be stored: ${message}`);
    this.#hasComplained = true;
  }
}

/** When files have last come or gone in the folders where a scene's textures are. */
async function timesAround(path: string): Promise<number[]> {
  const folders = [dirname(path), join(dirname(path), 'textures')];
  return await Promise.all(
    folders.map((folder) =>
      stat(folder).then(
        ({ mtimeMs }) => mtimeMs,
        () => 0,
      ),
    ),
  );
}

function nameOf(paths: string[], { size, mtimeMs }: Stats, edge: number, around: number[]): string {
  return createHash('sha256')
    .update(JSON.stringify([drawingVersion, paths, size, mtimeMs, edge, ...around]))
    .digest('hex')
    .slice(0, 40);
}

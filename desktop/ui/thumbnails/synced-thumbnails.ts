import { joinPath, pathExists, readFileHead, relativePath, statPath, toFileUrl } from '../core/index.ts';
import { blurPicture } from './blur-picture.ts';

const CACHE_FOLDER = ['.orvik', 'thumbnail'];
const EXTENSIONS = ['.png', '.jpg', '.webp', '.gif', '.avif', '.bmp'];
const BLUR_EXTENSION = '.blur';
/** That of a BlurHash with all colours that there can be, and some blanks around it. */
const LONGEST_HASH = 256;

/** Where a workspace keeps the small pictures of files that only its server has. */
export function thumbnailCacheFolder(workdir: string): string {
  return joinPath(workdir, ...CACHE_FOLDER);
}

/** The path of a file's small picture without the picture's own extension; empty for a file from elsewhere. */
function cacheBase(abspath: string, workdir: string): string {
  if (!abspath || !workdir) return '';
  const path = relativePath(workdir, abspath);
  return path && !path.startsWith('..') ? joinPath(thumbnailCacheFolder(workdir), path) : '';
}

/** Finds the small pictures that the back end has brought from the server. */
export class SyncedThumbnails {
  private readonly extensions = new Map<string, string>();
  private readonly blurPictures = new Map<string, string>();

  remember(abspath: string, workdir: string, extension: string): void {
    const base = cacheBase(abspath, workdir);
    if (extension && base) this.extensions.set(base, extension);
  }

  /** A newer revision has its picture in the same place, so that the time belongs to the address. */
  async pictureUrl(abspath: string, workdir: string): Promise<string> {
    const base = cacheBase(abspath, workdir);
    const extension = base && (await this.extensionOf(base));
    return extension ? `${toFileUrl(base + extension)}?${(await statPath(base + extension)).mtimeMs}` : '';
  }

  /** The picture, else its blurred colours as long as there is nothing better. */
  async pictureOrBlurUrl(abspath: string, workdir: string): Promise<string> {
    const url = await this.pictureUrl(abspath, workdir);
    const base = cacheBase(abspath, workdir);
    if (url || !base || !(await pathExists(base + BLUR_EXTENSION))) return url;
    const hash = await readFileHead(base + BLUR_EXTENSION, LONGEST_HASH).then(
      (bytes) => new TextDecoder().decode(bytes).trim(),
      () => '',
    );
    const blur = this.blurPictures.get(hash) ?? (hash && blurPicture(hash));
    if (blur) this.blurPictures.set(hash, blur);
    return blur;
  }

  private async extensionOf(base: string): Promise<string> {
    const remembered = this.extensions.get(base);
    if (remembered && (await pathExists(base + remembered))) return remembered;
    for (const extension of EXTENSIONS) {
      if (!(await pathExists(base + extension))) continue;
      this.extensions.set(base, extension);
      return extension;
    }
    return '';
  }
}

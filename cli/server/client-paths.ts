import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { leadsOut, realPath } from '../paths.ts';
import type { View } from './view.ts';

/** The end of a text that names a folder with all that is in it. A file may be called "wait..." */
const allBelow = /(?:^|(?<=[^/])\/)\.\.\.$/;

export const namesFolder = (text: string): boolean => allBelow.test(text);

/** Translates paths of a client workspace to and from those of the caller, who may reach it through symlinks. */
export class ClientPaths {
  /** The root, through the caller's symlinks. */
  readonly root: string;
  private readonly realRoot: string;
  /** The path from the root to the caller's folder. */
  private readonly way: string;
  private readonly view: View;

  constructor(root: string, folder: string, view: View) {
    this.view = view;
    this.realRoot = realPath(root);
    this.way = relative(this.realRoot, realPath(folder));
    const end = this.way && `${sep}${this.way}`;
    this.root = folder.endsWith(end) ? folder.slice(0, folder.length - end.length) : root;
  }

  absolute(local: string): string {
    return join(this.root, local);
  }

  /** Relative to the caller's folder, with "/" on every system. */
  relative(local: string): string {
    const path = this.way ? relative(this.way, local) : local;
    return sep === '/' ? path : path.split(sep).join('/');
  }

  /**
   * The path below the root that a text names: a path as seen from the folder, an absolute one or a depot path. With
   * "/..." at its end, or alone, it names a folder. Nothing when it lies elsewhere.
   */
  find(text: string): string | undefined {
    const given = text.replace(allBelow, '');
    if (given.startsWith('//')) return this.findDepot(given);
    const full = isAbsolute(given)
      ? join(realPath(dirname(given)), basename(given))
      : resolve(this.realRoot, this.way, given);
    const local = relative(this.realRoot, full);
    if (leadsOut(local)) return undefined;
    return sep === '/' ? local : local.split(sep).join('/');
  }

  private findDepot(path: string): string | undefined {
    const file = this.view.toLocal(path);
    if (file !== undefined) return file;
    // The view doesn't map its own top folder, only files in it.
    const inner = this.view.toLocal(`${path}/x`);
    return inner?.replace(/\/?x$/, '');
  }
}

import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { leadsOut, realPath } from '../paths.ts';
import type { View } from './view.ts';

/** A client workspace as seen from the folder that a command was given: names paths in the way of whoever asked. */
export class ClientPaths {
  /** The root, reached in the same way as the folder. */
  readonly root: string;
  private readonly realRoot: string;
  /** The way from the root to the folder. */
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

  /** From the folder, with "/" between the names. */
  relative(local: string): string {
    const path = this.way ? relative(this.way, local) : local;
    return sep === '/' ? path : path.split(sep).join('/');
  }

  /**
   * The path below the root that a text names: a path as seen from the folder, an absolute one or a depot path. With
   * "/..." at its end, or alone, it names a folder. Nothing when it lies elsewhere.
   */
  find(text: string): string | undefined {
    const given = text.replace(/(?:^|(?<=[^/])\/)\.\.\.$/, '');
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
    // The folder that the view begins with is no file of it, but has some.
    const inner = this.view.toLocal(`${path}/x`);
    return inner?.replace(/\/?x$/, '');
  }
}

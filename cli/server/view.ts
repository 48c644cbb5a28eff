import { isText } from '../disk-names.ts';
import type { Client } from './clients.ts';
import type { Server } from './db.ts';
import { decodeName, encodeName } from './depots.ts';
import { findStream, type Stream } from './streams.ts';

/**
 * One line of a view. Both sides name a file, or a folder with all below it, which then ends in "/" or, as the root of a
 * client workspace, is empty. Without a depot side the line leaves out what an earlier one shows.
 */
export interface ViewLine {
  local: string;
  depot: string | undefined;
}

/** The files below a folder, or one file, in the spelling of the depot. */
export interface DepotRange {
  path: string;
  below: boolean;
}

const isFolder = (side: string): boolean => !side || side.endsWith('/');
const covers = (side: string, path: string): boolean => (isFolder(side) ? path.startsWith(side) : path === side);

/** Says which files of the server a client workspace shows, and where. Paths in it are relative to its root. */
export class View {
  private readonly lines: readonly ViewLine[];

  /** Of the lines that cover a path the last one counts. */
  constructor(lines: readonly ViewLine[]) {
    this.lines = lines.toReversed();
  }

  /** The depot path of a file in the client workspace; nothing when the view has no place for it, or it has no safe name. */
  toDepot(path: string): string | undefined {
    if (!isSafePath(path)) return undefined;
    const encoded = encodeName(path);
    const line = this.lines.find(({ local }) => covers(local, encoded));
    return line?.depot === undefined ? undefined : line.depot + encoded.slice(line.local.length);
  }

  /** Where a file of the server lies in the client workspace; nothing when it isn't shown, or has no safe name. */
  toLocal(depotPath: string): string | undefined {
    for (const { local, depot } of this.lines) {
      if (depot === undefined || !covers(depot, depotPath)) continue;
      const path = decodeName(local + depotPath.slice(depot.length));
      if (this.toDepot(path) === depotPath) return path;
    }
    return undefined;
  }

  /** Where the server has a file of the client workspace, or what a folder of it shows. More may lie there. */
  rangesFor(path: string): DepotRange[] {
    const file = path && this.toDepot(path);
    return file ? [{ path: file, below: false }, ...this.rangesBelow(path)] : this.rangesBelow(path);
  }

  rangesBelow(folder: string): DepotRange[] {
    const ranges = this.partsOf(folder).map(({ depot }) => ({ path: depot, below: isFolder(depot) }));
    return ranges.filter(
      (each, i) =>
        !ranges.some((other, j) => i !== j && covers(other.path, each.path) && (other.path !== each.path || j < i)),
    );
  }

  /** What a folder is put together from: depot folders and files, each with its place in the client workspace. */
  partsOf(folder: string): { local: string; depot: string }[] {
    const encoded = folder && `${encodeName(folder)}/`;
    return this.lines.flatMap(({ local, depot }) => {
      if (depot === undefined) return [];
      if (local.startsWith(encoded)) return [{ local: decodeName(local), depot }];
      const isInside = covers(local, encoded);
      return isInside ? [{ local: decodeName(encoded), depot: depot + encoded.slice(local.length) }] : [];
    });
  }
}

export function viewOf(server: Server, client: Client): View {
  if (!client.stream) return new View([{ local: '', depot: '//' }]);
  return viewOfStream(server, findStream(server, client.stream));
}

/** The view that all client workspaces of a stream share. */
export const viewOfStream = (server: Server, stream: Stream): View => new View(linesOf(server, stream));

function linesOf(server: Server, stream: Stream): ViewLine[] {
  // A virtual stream has no files of its own.
  if (stream.type === 'virtual') return linesOf(server, findStream(server, stream.parent));
  return stream.paths.flatMap((line) => {
    const [kind, path = '', source] = line.split(' ');
    if (kind === 'follow') return [];
    const local = withoutDots(path);
    if (kind === 'exclude') return { local, depot: undefined };
    if (kind !== 'import') return { local, depot: `${stream.path}/${local}` };
    return { local, depot: source === undefined ? `${stream.parent}/${local}` : withoutDots(source) };
  });
}

const withoutDots = (path: string): string => path.replace(/\.\.\.$/, '');

/**
 * Names that are empty or lead out of the folder. Nor may a server write into the version store, or into the settings
 * that say which server to trust.
 */
const unsafe = /[\0\\\ufffd]|(?:^|\/)(?:\.{0,2}|\.orvik|\.xqconfig)(?:\/|$)/iu;
/** Linux takes 255 bytes for a name, where other systems take as many letters. */
const isTooLong = (path: string): boolean =>
  path.length > 85 &&
  process.platform === 'linux' &&
  path.split('/').some((name) => name.length > 85 && Buffer.byteLength(name) > 255);
const unsafeOnWindows = /[<>:"|?*]|[. ](?:\/|$)|(?:^|\/)(?:con|prn|aux|nul|com\d|lpt\d)(?:[./]|$)/iu;

/**
 * Whether a path leads to a file below the folder that it is relative to, on any system. Names from a server are no more
 * to be trusted than its contents.
 */
export function isSafePath(path: string): boolean {
  return !unsafe.test(path) && !isTooLong(path) && !(process.platform === 'win32' && unsafeOnWindows.test(path));
}

/** Whether the server can hold a file of this name. Our own files pass too: they need no warning. */
export const hasUsableName = (local: string): boolean =>
  isText(local) && (isSafePath(local) || /(?:^|\/)\.(?:orvik|xqconfig)(?:\/|$)/i.test(local));

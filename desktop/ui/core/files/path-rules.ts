// The path rules of the two families of systems. Texts in, texts out: nothing here looks at the disk.

export interface ParsedPath {
  root: string;
  dir: string;
  base: string;
  ext: string;
  name: string;
}

export interface PathRules {
  readonly sep: '/' | '\\';
  normalize(path: string): string;
  join(...pieces: string[]): string;
  dirname(path: string): string;
  basename(path: string): string;
  extname(path: string): string;
  parse(path: string): ParsedPath;
  /** The absolute path of the pieces, seen from the folder `cwd`. */
  resolve(cwd: string, ...pieces: string[]): string;
  relative(cwd: string, from: string, to: string): string;
}

/** How a path begins. */
interface Start {
  /** "C:" or "\\server\share"; always empty on POSIX. */
  device: string;
  /** A separator follows the device. */
  absolute: boolean;
  /** Characters of the path that belong to the root. */
  length: number;
}

interface Family {
  sep: '/' | '\\';
  separators: RegExp;
  start(path: string): Start;
  sameName(a: string, b: string): boolean;
}

const posix: Family = {
  sep: '/',
  separators: /\/+/,
  start: (path) => ({ device: '', absolute: path.startsWith('/'), length: path.startsWith('/') ? 1 : 0 }),
  sameName: (a, b) => a === b,
};

const windows: Family = {
  sep: '\\',
  separators: /[\\/]+/,
  start(path) {
    const share = /^[\\/]{2}([^\\/]+)[\\/]+([^\\/]+)([\\/]?)/.exec(path);
    if (share) return { device: `\\\\${share[1]}\\${share[2]}`, absolute: true, length: share[0].length };
    const drive = /^[A-Za-z]:/.exec(path)?.[0] ?? '';
    const absolute = /^[\\/]/.test(path.slice(drive.length));
    return { device: drive, absolute, length: drive.length + (absolute ? 1 : 0) };
  },
  sameName: (a, b) => a.toLowerCase() === b.toLowerCase(),
};

function rulesOf(family: Family): PathRules {
  const { sep, separators, start, sameName } = family;
  const isSeparator = (letter: string | undefined) => letter === '/' || letter === sep;

  /** The segments that remain when "." and ".." have done their work. */
  function squash(path: string, absolute: boolean): string[] {
    const kept: string[] = [];
    for (const segment of path.split(separators)) {
      if (segment === '' || segment === '.') continue;
      if (segment !== '..') kept.push(segment);
      else if (kept.length && kept.at(-1) !== '..') kept.pop();
      else if (!absolute) kept.push(segment);
    }
    return kept;
  }

  const root = ({ device, absolute }: Start) => device + (absolute ? sep : '');

  function normalize(path: string): string {
    if (!path) return '.';
    const begin = start(path);
    const rest = path.slice(begin.length);
    const kept = squash(rest, begin.absolute).join(sep);
    if (!kept) return begin.absolute ? root(begin) : `${begin.device}.${isSeparator(rest.at(-1)) ? sep : ''}`;
    // "a\\..\\C:\\b" names something below the current folder and must not turn into a drive.
    const below = sep === '\\' && !root(begin) && /^[A-Za-z]:/.test(kept) ? '.\\' : '';
    return below + root(begin) + kept + (isSeparator(rest.at(-1)) ? sep : '');
  }

  /** Splits off the last segment, never reaching into the first `first` characters. */
  function cut(path: string, first: number): { dir: string; base: string } {
    let to = path.length;
    while (to > first && isSeparator(path[to - 1])) to--;
    let from = to;
    while (from > first && !isSeparator(path[from - 1])) from--;
    return { dir: path.slice(0, from > first ? from - 1 : from), base: path.slice(from, to) };
  }

  // The share of "\\\\server\\share" has a name although it is a root; a bare drive has none.
  const basename = (path: string) => cut(path, sep === '\\' && /^[A-Za-z]:/.test(path) ? 2 : 0).base;

  function extensionIn(base: string): string {
    const dot = base.lastIndexOf('.');
    return dot <= 0 || base === '..' ? '' : base.slice(dot);
  }

  function resolve(cwd: string, ...pieces: string[]): string {
    let device = '';
    let tail = '';
    let absolute = false;
    for (const piece of [cwd, ...pieces].reverse()) {
      if (!piece) continue;
      const begin = start(piece);
      // A piece of another drive says nothing about this one.
      if (begin.device && device && !sameName(begin.device, device)) continue;
      device ||= begin.device;
      if (!absolute) {
        tail = `${piece.slice(begin.length)}${sep}${tail}`;
        absolute = begin.absolute;
      }
      if (absolute && (device || sep === '/')) break;
    }
    return device + sep + squash(tail, true).join(sep);
  }

  function relative(cwd: string, from: string, to: string): string {
    const [here, there] = [resolve(cwd, from), resolve(cwd, to)];
    const [a, b] = [start(here), start(there)];
    if (!sameName(a.device, b.device)) return there;
    const [up, down] = [squash(here.slice(a.length), true), squash(there.slice(b.length), true)];
    let common = 0;
    while (common < up.length && common < down.length && sameName(up[common]!, down[common]!)) common++;
    return [...up.slice(common).map(() => '..'), ...down.slice(common)].join(sep);
  }

  return {
    sep,
    normalize,
    join(...pieces) {
      const given = pieces.filter(Boolean);
      const joined = given.join(sep);
      // Only a first piece that names a server makes a network path; "\\" joined with "\\a" doesn't.
      const plain = sep === '\\' && !/^[\\/]{2}[^\\/]/.test(given[0] ?? '');
      return normalize(plain ? joined.replace(/^[\\/]+/, sep) : joined);
    },
    dirname: (path) => cut(path, start(path).length).dir || '.',
    basename,
    extname: (path) => extensionIn(basename(path)),
    parse(path) {
      const rootLength = start(path).length;
      const { dir, base } = cut(path, rootLength);
      const ext = extensionIn(base);
      return { root: path.slice(0, rootLength), dir, base, ext, name: base.slice(0, base.length - ext.length) };
    },
    resolve,
    relative,
  };
}

export const posixRules = rulesOf(posix);
export const windowsRules = rulesOf(windows);

import { pathOf } from './person.ts';

/** The contents of a version, by their paths. */
type Files = ReadonlyMap<string, string>;
/** What the server has of each file: the contents by their revisions, "" where it was deleted. */
type Revisions = ReadonlyMap<string, ReadonlyMap<string, string>>;

/** What a deed has brought: versions may take in these files, and nothing else. */
export class Arrivals {
  private isAll = false;
  private readonly paths = new Set<string>();
  /** Whether older revisions may replace newer ones. */
  private goesBack = false;

  /** Without paths, all files have come. */
  add(paths?: Iterable<string>, goesBack = false): void {
    if (paths) for (const path of paths) this.paths.add(path);
    else this.isAll = true;
    this.goesBack ||= goesBack;
  }

  /** What is wrong when this file of a version changes. */
  faultOf(path: string, from: string, to: string, revisions: Revisions): string {
    if (!this.isAll && !this.paths.has(path)) return 'a version has changed in a file that nobody touched';
    return !this.goesBack && isOlder(path, from, to, revisions) ? 'a version went back to an older revision' : '';
  }
}

/** Whether the server had one content of a file before it had the other, which is "" before the first one. */
function isOlder(path: string, from: string, to: string, revisions: Revisions): boolean {
  return [...revisions].some(([depotfile, known]) => {
    if (pathOf(depotfile) !== path || !from) return false;
    const all = ['', ...known.values()];
    return all.includes(from) && all.includes(to) && all.lastIndexOf(to) < all.indexOf(from);
  });
}

/**
 * Compares all versions with what they were before. They are known by their dates, since a sync can give one a new hash.
 */
export class KeptVersions {
  private last = new Map<number, Files>();
  /** What each version changed itself, which it keeps for good: no server had it when the version was made. */
  private readonly own = new Map<number, Files>();

  /** Returns what is wrong. `current` is the version on which the folder stands. */
  compare(
    versions: ReadonlyMap<number, Files>,
    current: number,
    arrivals: Arrivals,
    revisions: Revisions,
  ): [fault: string, about: string][] {
    const submitted = new Map<string, Set<string>>();
    for (const [depotfile, known] of revisions) {
      const path = pathOf(depotfile);
      submitted.set(path, new Set([...(submitted.get(path) ?? []), ...known.values()]));
    }
    const faults: [string, string][] = [];
    // The version below one that is removed follows as in a sync.
    const isRemoved = [...this.last.keys()].some((date) => !versions.has(date));
    for (const [date, files] of versions) {
      const before = this.last.get(date);
      if (!before) {
        this.own.set(date, new Map([...files].filter(([path, hash]) => !submitted.get(path)?.has(hash))));
        continue;
      }
      for (const path of new Set([...before.keys(), ...files.keys()])) {
        const [from, to] = [before.get(path) ?? '', files.get(path) ?? ''];
        if (from === to) continue;
        const fault = this.own.get(date)?.has(path)
          ? 'a version has lost its own change'
          : isRemoved && date === current
            ? ''
            : arrivals.faultOf(path, from, to, revisions);
        if (fault) faults.push([fault, path]);
      }
    }
    this.last = new Map(versions);
    return faults;
  }
}

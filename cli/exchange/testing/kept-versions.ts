import { pathOf } from './person.ts';

/** A version. */
export interface Saved {
  /** Tells which one it is, since a sync can give it another hash. */
  date: number;
  /** The hashes of its contents, by their paths. */
  files: ReadonlyMap<string, string>;
}

/** What the server has of each file: the contents by their revisions, "" where it was deleted. */
type Revisions = ReadonlyMap<string, ReadonlyMap<string, string>>;

/** What a deed has brought: versions may take in these files, and nothing else. */
export class Arrivals {
  private readonly paths = new Set<string>();
  /** Whether older revisions may replace newer ones. */
  private goesBack = false;
  private follows = false;
  isSync = false;

  add(paths: Iterable<string>, goesBack = false): void {
    for (const path of paths) this.paths.add(path);
    this.goesBack ||= goesBack;
  }

  /** All files come. With "Stack Changes", the versions that are there stay as they are. */
  addAll({ stacks = false, goesBack = false } = {}): void {
    this.isSync = true;
    this.follows ||= !stacks;
    this.goesBack ||= goesBack;
  }

  /** Where a folder has come, no file can stay, and the other way round. */
  private hasCome = (path: string): boolean =>
    [...this.paths].some((each) => `${each}/`.startsWith(`${path}/`) || path.startsWith(`${each}/`));

  /** What is wrong when this file of a version changes. */
  faultOf(path: string, from: string, to: string, revisions: Revisions): string {
    if (!this.follows && !this.hasCome(path)) return 'a version has changed in a file that has not come';
    return !this.goesBack && isOlder(path, from, to, revisions) ? 'a version went back to an older revision' : '';
  }
}

/**
 * Whether the server had one content of a file before it had the other, which is "" before the first one. Several streams
 * can have a file at this path: one in which it is no step back is enough.
 */
function isOlder(path: string, from: string, to: string, revisions: Revisions): boolean {
  const steps = [...revisions].flatMap(([depotfile, known]) => {
    const all = ['', ...known.values()];
    const isHere = from && pathOf(depotfile) === path && all.includes(from) && all.includes(to);
    return isHere ? [all.lastIndexOf(to) - all.indexOf(from)] : [];
  });
  return steps.length > 0 && steps.every((step) => step < 0);
}

/** Compares all versions with what they were before. */
export class KeptVersions {
  private last = new Map<number, Saved>();
  private current: Saved | undefined;
  /** The paths that each version changed itself: it keeps these for good. */
  private readonly own = new Map<number, ReadonlySet<string>>();

  /**
   * Returns what is wrong. `current` is the version on which the folder stands, `given` what the server had given before.
   */
  compare(
    versions: readonly Saved[],
    current: Saved | undefined,
    arrivals: Arrivals,
    revisions: Revisions,
    given: ReadonlyMap<string, string | undefined>,
  ): [fault: string, path: string][] {
    const faults: [string, string][] = [];
    const now = new Map(versions.map((version) => [version.date, version]));
    // The version below one that is removed follows as in a sync.
    const isRemoved = [...this.last.keys()].some((date) => !now.has(date));
    for (const version of versions) {
      const { date, files } = version;
      const before = this.last.get(date)?.files;
      if (!before && !this.own.has(date)) this.own.set(date, this.ownOf(version, arrivals, revisions, given));
      for (const path of before ? new Set([...before.keys(), ...files.keys()]) : []) {
        const [from, to] = [before!.get(path) ?? '', files.get(path) ?? ''];
        if (from === to) continue;
        if (this.own.get(date)!.has(path)) faults.push(['a version has lost its own change', path]);
        else if (!isRemoved || version !== current) {
          const fault = arrivals.faultOf(path, from, to, revisions);
          if (fault) faults.push([fault, path]);
        }
      }
    }
    this.last = now;
    this.current = current;
    return faults;
  }

  /**
   * What a new version has, and the server hasn't. Of what it lacks, all that the server gave and no sync has taken away:
   * without a file that was never submitted, it is like any version from before that file.
   */
  private ownOf(
    { files }: Saved,
    { isSync }: Arrivals,
    revisions: Revisions,
    given: ReadonlyMap<string, string | undefined>,
  ): Set<string> {
    const known = new Set(
      [...revisions].flatMap(([depotfile, all]) => [...all.values()].map((hash) => `${hash} ${pathOf(depotfile)}`)),
    );
    const before = isSync ? [] : [...(this.current?.files.keys() ?? [])].filter((path) => given.get(path));
    return new Set([...files.keys(), ...before].filter((path) => !known.has(`${files.get(path) ?? ''} ${path}`)));
  }
}

/** Files with their contents. */
type Disk = Readonly<Record<string, string>>;

/** Whether an ignore file names a path, or a folder around it. The players write no other patterns than names. */
const isNamed = (list: string, path: string): boolean =>
  list.split('\n').some((line) => line && path.split('/').includes(line.replace(/\/$/, '')));

/**
 * Knows the files that were ignored at any time since they were made. They are in no version, so going to another one must
 * not cost them, also where its ignore file doesn't name them.
 */
export class OnceIgnored {
  private readonly files = new Map<string, string>();
  /** The ignore file in the folder. */
  private list = '';
  /** Those that were not listed as changed, while all of the ignore file was saved. */
  private quiet = new Set<string>();
  private isTakenOut = false;

  has = (path: string, content: string | undefined): boolean =>
    content !== undefined && this.files.get(path) === content;
  hasPath = (path: string): boolean => this.files.has(path);
  isNamed = (path: string): boolean => isNamed(this.list, path);

  look(disk: Disk, list: string): void {
    this.list = list;
    for (const path of new Set([...Object.keys(disk), ...this.files.keys()])) {
      const content = disk[path];
      if (content !== undefined && isNamed(list, path)) this.files.set(path, content);
      else if (!this.has(path, content)) this.files.delete(path);
    }
  }

  /** Somebody empties the ignore file by hand: what it names is like any other file from now on. */
  takeOut(): void {
    for (const path of this.files.keys()) if (this.isNamed(path)) this.files.delete(path);
    this.isTakenOut = true;
  }

  /** Returns the files that are listed as changed only because the folder went to another version. */
  findListed(disk: Disk, status: ReadonlyMap<string, number>, isPassage: boolean): string[] {
    const found = [...status.keys()].filter((path) => this.quiet.has(path) && this.has(path, disk[path]));
    const isSaved = !status.has('.xqignore') && !this.isTakenOut;
    this.quiet = new Set(isSaved ? [...this.files.keys()].filter((path) => !status.has(path)) : []);
    return isPassage ? found : [];
  }
}

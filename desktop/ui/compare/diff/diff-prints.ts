import { errorToMessage } from '../../backend/index.ts';
import { deletePathTree, parentPath } from '../../core/index.ts';
import type { ResolvedDiffPaths } from './diff-content.ts';
import type { DiffFileEntry, DiffSource } from './diff-sources.ts';

export type PrintSource = DiffSource & { kind: 'print' };

/** Prints one revision into a folder of its own, and says where the file is. */
export type Print = (source: PrintSource) => Promise<string>;

/** Each is a process of its own. */
const MOST_PRINTS_AT_ONCE = 8;

/** Finds the sides of one comparison on the disk, and clears away what it had to print for that. */
export class DiffPrints {
  private readonly entries: ReadonlyMap<string, DiffFileEntry>;
  private readonly print: Print;
  private readonly printed = new Map<string, Promise<string>>();
  private readonly folders = new Set<string>();
  private readonly waiting: (() => void)[] = [];
  private running = 0;
  private isOver = false;

  constructor(entries: readonly DiffFileEntry[], print: Print) {
    this.entries = new Map(entries.map((entry) => [entry.modalFile.displayPath, entry]));
    this.print = print;
  }

  async resolvePaths({ displayPath }: { displayPath: string }): Promise<ResolvedDiffPaths> {
    const entry = this.entries.get(displayPath);
    const nothing = { path: null, error: null };
    const [left, right] = entry
      ? await Promise.all([this.resolveSide(entry.left), this.resolveSide(entry.right)])
      : [nothing, nothing];
    return { leftPath: left.path, rightPath: right.path, leftError: left.error, rightError: right.error };
  }

  private async resolveSide(source: DiffSource): Promise<{ path: string | null; error: string | null }> {
    switch (source.kind) {
      case 'empty':
        return { path: null, error: null };
      case 'unresolved':
        return { path: null, error: source.message };
      case 'path':
        return { path: source.path, error: null };
      case 'print':
        return this.printOnce(source).then(
          (path) => ({ path, error: null }),
          (error: unknown) => ({ path: null, error: errorToMessage(error) }),
        );
    }
  }

  private printOnce(source: PrintSource): Promise<string> {
    const key = `${source.depotFile}#${source.rev ?? ''}@${source.shelvedChange ?? ''}`;
    const printed = this.printed.get(key) ?? this.printInTurn(source);
    this.printed.set(key, printed);
    return printed;
  }

  private async printInTurn(source: PrintSource): Promise<string> {
    if (this.running >= MOST_PRINTS_AT_ONCE) await new Promise<void>((resolve) => this.waiting.push(resolve));
    else this.running++;
    try {
      if (this.isOver) throw new Error('The comparison has been closed.');
      const path = await this.print(source);
      if (this.isOver) await deletePathTree(parentPath(path));
      else this.folders.add(parentPath(path));
      return path;
    } finally {
      // What was asked for last is what people look at now.
      const next = this.waiting.pop();
      if (next) next();
      else this.running--;
    }
  }

  /** Removes what was printed. A print that is still under way removes its own. */
  async clear(): Promise<void> {
    this.isOver = true;
    for (const folder of this.folders)
      await deletePathTree(folder).catch((error: unknown) => console.warn(`Could not remove ${folder}`, error));
    this.folders.clear();
  }
}

import { TaskQueue } from '../../../../common/task-queue.ts';
import { loadJsonFile, renamePathSync, saveJsonFile } from './file-system.ts';

/**
 * A list in a small JSON file that several windows change. Every change starts from what the file holds at that moment,
 * so no window undoes the work of another, and a file that can't be read is put aside before it is written anew.
 */
export class SharedListFile<T> {
  private readonly path: string;
  private readonly read: (parsed: unknown) => T[] | Promise<T[]>;
  private readonly write: (items: T[]) => unknown;
  private readonly changes = new TaskQueue();

  /** `read` throws when it can't make sense of what the file holds. */
  constructor(path: string, read: (parsed: unknown) => T[] | Promise<T[]>, write: (items: T[]) => unknown) {
    this.path = path;
    this.read = read;
    this.write = write;
  }

  /** The list, or nothing when there is no file yet. */
  async load(): Promise<T[] | undefined> {
    let parsed: unknown;
    try {
      parsed = await loadJsonFile(this.path);
    } catch (error) {
      if ((error as { code?: string }).code === 'ENOENT') return undefined;
      throw error;
    }
    return this.read(parsed);
  }

  save(items: T[]): Promise<void> {
    return saveJsonFile(this.path, this.write(items));
  }

  /**
   * Hands `edit` the newest list, or `known` when the file is missing or damaged, and writes what it answers.
   * Answering nothing leaves the file alone. Changes of one window run one after another.
   */
  change(known: () => T[], edit: (items: T[]) => T[] | undefined): Promise<void> {
    return this.changes.run(async () => {
      let damaged = false;
      const stored = await this.load().catch(() => {
        damaged = true;
        return undefined;
      });
      const items = edit(stored ?? known());
      if (!items) return;
      if (damaged) renamePathSync(this.path, `${this.path}.damaged`);
      await this.save(items);
    });
  }
}

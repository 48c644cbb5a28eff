import { lstatSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';

const prefix = 'window-files-';
const patiently = { recursive: true, force: true, maxRetries: 5 };

/** Holds the temporary files of one run. What a run leaves that was killed goes when the next one begins. */
export class RunFolder {
  readonly #note: string;
  #path: string | undefined;

  /** The note names the folder, and belongs to one running program at a time. */
  constructor(note: string) {
    this.#note = note;
  }

  /** Makes a folder for files of one kind. */
  make(name: string): string {
    this.#path ??= this.#begin();
    return mkdtempSync(join(this.#path, `${basename(name)}-`));
  }

  /** Removes a folder that was made here, and whoever still writes there fails. */
  remove(folder: string): void {
    rm(folder, patiently).catch((error: Error) => console.error(`Couldn't delete temporary files: ${error.message}`));
  }

  close(): void {
    if (this.#path) rmSync(this.#path, patiently);
    this.#path = undefined;
  }

  #begin(): string {
    const left = this.#leftFolder();
    if (left) this.remove(left);
    const path = mkdtempSync(join(tmpdir(), prefix));
    mkdirSync(dirname(this.#note), { recursive: true });
    writeFileSync(this.#note, path);
    return path;
  }

  /** The noted folder, if it is still there and still ours: others may write beside it. */
  #leftFolder(): string | undefined {
    try {
      const path = readFileSync(this.#note, 'utf8');
      const status = lstatSync(path);
      const isOurs = basename(path).startsWith(prefix) && status.uid === (process.getuid?.() ?? status.uid);
      return isOurs && status.isDirectory() ? path : undefined;
    } catch {
      return undefined;
    }
  }
}

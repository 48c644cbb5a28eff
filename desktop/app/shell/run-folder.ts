import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { lutimes, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { isOwnFolder } from './private-folder.ts';

const prefix = 'window-files-';
const patiently = { recursive: true, force: true, maxRetries: 5 };
const hour = 60 * 60 * 1000;
const logFailure = (error: Error): void => console.error(`Couldn't delete temporary files: ${error.message}`);

/** For the end of a run, which goes on also when something can't be deleted. */
export function removeTemporary(path: string): void {
  try {
    rmSync(path, patiently);
  } catch (error) {
    logFailure(error as Error);
  }
}

/** The temporary files of one run. Those of a killed run are removed by the next. */
export class RunFolder {
  readonly #note: string;
  #path: string | undefined;
  #timer: NodeJS.Timeout | undefined;

  /** `note` is a file that remembers the folder's path for the next run. Running programs can't share one. */
  constructor(note: string) {
    this.#note = note;
  }

  /** Makes a folder for files of one kind. */
  make(name: string): string {
    if (!this.#path || !isOwnFolder(this.#path)) this.#path = this.#begin();
    return mkdtempSync(join(this.#path, `${basename(name)}-`));
  }

  remove(folder: string): void {
    rm(folder, patiently).catch(logFailure);
  }

  close(): void {
    clearInterval(this.#timer);
    if (this.#path) removeTemporary(this.#path);
    this.#path = undefined;
  }

  #begin(): string {
    const left = this.#leftFolder();
    if (left) this.remove(left);
    const path = mkdtempSync(join(tmpdir(), prefix));
    mkdirSync(dirname(this.#note), { recursive: true });
    writeFileSync(this.#note, path);
    clearInterval(this.#timer);
    this.#timer = setInterval(() => void this.#use(path), hour).unref();
    return path;
  }

  /** Systems tidy away temporary files that nobody has used for some days, and the program may run for weeks. */
  async #use(path: string): Promise<void> {
    const now = new Date();
    const names = await readdir(path, { recursive: true }).catch(() => []);
    for (const name of ['', ...names]) await lutimes(join(path, name), now, now).catch(() => {}); // gone meanwhile
  }

  /** The folder of the last run, if it is still there. */
  #leftFolder(): string | undefined {
    try {
      const path = readFileSync(this.#note, 'utf8');
      return basename(path).startsWith(prefix) && isOwnFolder(path) ? path : undefined;
    } catch {
      return undefined;
    }
  }
}

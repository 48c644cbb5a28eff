import { randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

const day = 24 * 60 * 60 * 1000;

/** An LRU cache on disk. */
export class DiskCache {
  readonly #folder: string;
  readonly #capacity: number;
  /** Since the last look at what fits. */
  #written = 0;

  constructor(folder: string, capacity: number) {
    this.#folder = folder;
    this.#capacity = capacity;
  }

  async read(name: string): Promise<Uint8Array | undefined> {
    const file = join(this.#folder, name);
    const bytes = await readFile(file).catch(() => undefined);
    if (!bytes?.length) return undefined;
    const { mtimeMs } = await stat(file).catch(() => ({ mtimeMs: Date.now() }));
    if (Date.now() - mtimeMs > day) await utimes(file, new Date(), new Date()).catch(() => {});
    return bytes;
  }

  async write(name: string, bytes: Uint8Array): Promise<void> {
    await mkdir(this.#folder, { recursive: true, mode: 0o700 });
    const unfinished = join(this.#folder, `${name}.${randomUUID()}`);
    try {
      await writeFile(unfinished, bytes, { mode: 0o600 });
      await rename(unfinished, join(this.#folder, name));
    } catch (error) {
      await rm(unfinished, { force: true });
      throw error;
    }
    this.#written += bytes.length;
    if (this.#written < this.#capacity) return;
    this.#written = 0;
    await this.tidy();
  }

  /** Removes the oldest files until the rest fits. Those of another user, such as root after a start as root, stay. */
  async tidy(): Promise<void> {
    const names = await readdir(this.#folder).catch(() => []);
    const files: { file: string; size: number; mtimeMs: number }[] = [];
    for (const name of names) {
      const file = join(this.#folder, name);
      const facts = await stat(file).catch(() => undefined);
      if (facts?.isFile()) files.push({ file, size: facts.size, mtimeMs: facts.mtimeMs });
    }
    files.sort((a, b) => b.mtimeMs - a.mtimeMs);
    let total = 0;
    for (const { file, size } of files)
      if ((total += size) > this.#capacity) await rm(file, { force: true }).catch(() => {});
  }
}

import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { cmdCreateWorkspace, setExecutablePath } from '../backend/index.ts';
import { plugInBackEnd } from '../core/index.ts';

/** Changes a file also where it isn't checked out: it can only be read then, but another can take its place. */
export function replaceFile(path: string, text: string): void {
  rmSync(path, { force: true });
  writeFileSync(path, text);
}

/** A workspace on the disk, kept by the program's own back end. */
export class TestWorkspace {
  readonly path: string;

  constructor(path: string) {
    this.path = path;
  }

  write(files: Record<string, string>): void {
    for (const [name, text] of Object.entries(files)) {
      const path = join(this.path, name);
      mkdirSync(dirname(path), { recursive: true });
      replaceFile(path, text);
    }
  }

  /** Does something while another run is changing files here: a usual scan waits for its end. */
  async duringAnotherRun(work: () => Promise<void>): Promise<void> {
    const { DatabaseSync } = process.getBuiltinModule('node:sqlite');
    const other = new DatabaseSync(join(this.path, '.orvik/lock'));
    other.exec('BEGIN EXCLUSIVE');
    writeFileSync(join(this.path, '.orvik/unfinished.json'), '');
    try {
      await work();
    } finally {
      other.close();
    }
  }

  /** What every file holds, without the store's own. */
  read(): Record<string, string> {
    const entries = readdirSync(this.path, { recursive: true, withFileTypes: true });
    return Object.fromEntries(
      entries
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath, entry.name).slice(this.path.length + 1))
        .filter((name) => !name.startsWith('.orvik'))
        .sort()
        .map((name) => [name, readFileSync(join(this.path, name), 'utf8')]),
    );
  }
}

/** Lets the page run the program's own back end. */
export function plugInOwnBackEnd(): void {
  plugInBackEnd();
  setExecutablePath(resolve('cli/orvik'));
}

/** Makes a new workspace in a page's home folder. */
export async function makeWorkspace(path: string): Promise<TestWorkspace> {
  plugInOwnBackEnd();
  mkdirSync(path, { recursive: true });
  await cmdCreateWorkspace({ repoPath: path });
  return new TestWorkspace(path);
}

import { basename, host, isIgnorableStatError, joinPath, lstatMany } from '../core/index.ts';

/** How the watcher names what happened to an entry. */
export type DirEventName = 'add' | 'change' | 'unlink' | 'addDir' | 'unlinkDir';

export interface DirectoryWatcherOptions {
  /** Patterns of entries that tell nothing. Everything lies directly in the folder, so only their names count. */
  ignored?: readonly string[];
  /** From now on nothing is missed. */
  onReady?(): void;
  onEvent(name: DirEventName, relpath: string): void;
  onError(error: unknown): void;
}

const LOOK_EVERY_MS = 1000;
/** While something is being written the watcher looks closer, and waits until it has held still. */
const LOOK_CLOSER_EVERY_MS = 250;
const STABLE_AFTER_MS = 500;

/** What tells one state of an entry from the next; folders have no state of their own. */
type Trace = string;
const FOLDER: Trace = 'folder';

/** The names of direct entries that a list of patterns means. */
export function ignoredNames(globs: readonly string[]): RegExp {
  const names = globs.map((glob) => glob.replace(/^\*\*\//, '').replace(/\/\*\*$/, ''));
  const forms = names.map((name) => name.replace(/[$()+.?[\\\]^{|}]/g, '\\$&').replaceAll('*', '.*'));
  return new RegExp(`^(?:${forms.join('|')})$`, 'i');
}

async function look(folder: string, ignored: RegExp | undefined): Promise<Map<string, Trace>> {
  const entries = (await host().call('readDir', folder)).filter(
    ({ name, isSymbolicLink }) => !isSymbolicLink && !ignored?.test(name),
  );
  const traces = new Map(entries.filter((entry) => entry.isDirectory).map(({ name }) => [name, FOLDER]));
  const files = entries.filter((entry) => !entry.isDirectory).map(({ name }) => joinPath(folder, name));
  for (const [place, status] of (await lstatMany(files)).entries())
    if (status) traces.set(basename(files[place]!), `${status.size} ${status.mtimeMs}`);
  return traces;
}

function eventOf(before: Trace | undefined, after: Trace | undefined): DirEventName {
  if (before === undefined) return after === FOLDER ? 'addDir' : 'add';
  if (after === undefined) return before === FOLDER ? 'unlinkDir' : 'unlink';
  return 'change';
}

/**
 * Follows the direct entries of a folder until the returned function is called. What is there already tells
 * nothing; what changes is told once it has held still, so that a file that is replaced counts as one change.
 */
export function createDirectoryWatcher(folder: string, options: DirectoryWatcherOptions): () => void {
  const ignored = options.ignored?.length ? ignoredNames(options.ignored) : undefined;
  const unsettled = new Map<string, { trace: Trace | undefined; since: number }>();
  let told: Map<string, Trace> | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let closed = false;

  function compare(now: Map<string, Trace>): void {
    if (!told) {
      told = now;
      options.onReady?.();
    }
    for (const name of new Set([...told.keys(), ...now.keys()])) {
      const [before, trace] = [told.get(name), now.get(name)];
      const pending = unsettled.get(name);
      if (trace === before) unsettled.delete(name);
      else if (!pending || pending.trace !== trace) unsettled.set(name, { trace, since: Date.now() });
      else if (trace === FOLDER || trace === undefined || Date.now() - pending.since >= STABLE_AFTER_MS) {
        unsettled.delete(name);
        if (trace === undefined) told.delete(name);
        else told.set(name, trace);
        options.onEvent(eventOf(before, trace), name);
      }
    }
  }

  async function watch(): Promise<void> {
    try {
      const now = await look(folder, ignored);
      if (!closed) compare(now);
    } catch (error) {
      if (!closed && (error as { code?: unknown }).code === 'ENOENT') compare(new Map());
      else if (!closed && !isIgnorableStatError(error)) options.onError(error);
    }
    if (!closed) timer = setTimeout(() => void watch(), unsettled.size ? LOOK_CLOSER_EVERY_MS : LOOK_EVERY_MS);
  }

  void watch();
  return () => {
    closed = true;
    clearTimeout(timer);
  };
}

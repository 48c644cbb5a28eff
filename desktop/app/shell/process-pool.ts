import type { ChildProcess } from 'node:child_process';
import type { ProcessOptions } from '../shared/bridge.ts';
import { startChild } from './processes.ts';

/** Until a workspace is open: 319 ms with 4 of them, 224 ms with 7, 174 ms with 12. Each takes 16 MB. */
export const AHEAD = 7;
const KEPT_MS = 60_000;
/** `spawn` blocks the host, and with it the answers of other runs: so processes are started one by one, with pauses. */
const PAUSE_MS = 100;

/**
 * A process pool for the back end. A process runs one command only, so after each command new ones are started ahead:
 * they have loaded their code when the next command is written to their standard input.
 */
export class ProcessPool {
  /** The command line of the waiting processes. */
  #name = '';
  readonly #waiting = new Set<ChildProcess>();
  #next: NodeJS.Timeout | undefined;
  #end: NodeJS.Timeout | undefined;
  readonly #env: Record<string, string>;

  /** All of them get this environment besides the host's own. */
  constructor(env: Record<string, string> = {}) {
    this.#env = env;
  }

  start(command: string, args: string[], options: ProcessOptions): ChildProcess {
    const { runsAgain, env, cwd, input } = options;
    const isPlain = cwd === undefined && !Object.keys(env ?? {}).length;
    const settings = runsAgain ? { ...options, env: { ...this.#env, ...env } } : options;
    const child = runsAgain && isPlain ? this.#take(command, args) : startChild(command, args, settings);
    child.stdin!.end(input);
    return child;
  }

  /** Kills the waiting processes. */
  close(): void {
    this.#name = '';
    clearInterval(this.#next);
    clearTimeout(this.#end);
    for (const child of this.#waiting) child.kill();
    this.#waiting.clear();
  }

  #take(command: string, args: string[]): ChildProcess {
    const name = JSON.stringify([command, ...args]);
    if (name !== this.#name) this.close();
    this.#name = name;
    const [child = startChild(command, args, { env: this.#env })] = this.#waiting;
    this.#waiting.delete(child);
    child.once('exit', () => {
      if (name === this.#name) this.#startAhead(command, args);
    });
    return child;
  }

  #startAhead(command: string, args: string[]): void {
    clearTimeout(this.#end);
    this.#end = setTimeout(() => this.close(), KEPT_MS).unref();
    let missing = AHEAD - this.#waiting.size;
    clearInterval(this.#next);
    this.#next = setInterval(() => {
      if (!missing--) return clearInterval(this.#next);
      const child = startChild(command, args, { env: this.#env });
      this.#waiting.add(child);
      // Not reported: the next real run fails in the same way and tells the reason.
      child.once('error', () => this.#waiting.delete(child));
      child.once('exit', () => this.#waiting.delete(child));
    }, PAUSE_MS);
  }
}

import type { ChildProcess } from 'node:child_process';
import type { ProcessOptions } from '../shared/bridge.ts';
import { startChild } from './processes.ts';

/** Each takes 16 MB. Opening a workspace takes three times as many short runs, but they don't all come at once. */
export const AHEAD = 4;
const KEPT_MS = 60_000;
/** Each start holds this process up, and with it the answers of other runs: so they come one by one, and after those. */
const PAUSE_MS = 100;

/** Programs that run again and again: once one has ended, the next have started already and wait for their input. */
export class NextPrograms {
  /** What the waiting programs are. */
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

  /** Ends the programs that wait. */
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
      // Whoever runs the program next starts it anew then, and hears the reason.
      child.once('error', () => this.#waiting.delete(child));
      child.once('exit', () => this.#waiting.delete(child));
    }, PAUSE_MS);
  }
}

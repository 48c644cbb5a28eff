import type { ChildProcess } from 'node:child_process';
import type { ProcessOptions } from '../shared/bridge.ts';
import { startChild } from './processes.ts';

/** Short runs in a row end sooner than a program starts, and opening a workspace takes about so many. */
export const AHEAD = 6;
const KEPT_MS = 60_000;

/** Programs that run again and again: once one has ended, the next have started already and wait for their input. */
export class NextPrograms {
  /** What the waiting programs are. */
  #name = '';
  readonly #waiting = new Set<ChildProcess>();
  #timer: NodeJS.Timeout | undefined;

  start(command: string, args: string[], options: ProcessOptions): ChildProcess {
    const { runsAgain, env, cwd, input } = options;
    const isPlain = cwd === undefined && !Object.keys(env ?? {}).length;
    const child = runsAgain && isPlain ? this.#take(command, args) : startChild(command, args, options);
    child.stdin!.end(input);
    return child;
  }

  /** Ends the programs that wait. */
  close(): void {
    this.#name = '';
    clearTimeout(this.#timer);
    for (const child of this.#waiting) child.kill();
    this.#waiting.clear();
  }

  #take(command: string, args: string[]): ChildProcess {
    const name = JSON.stringify([command, ...args]);
    if (name !== this.#name) this.close();
    this.#name = name;
    const [child = startChild(command, args)] = this.#waiting;
    this.#waiting.delete(child);
    child.once('exit', () => {
      if (name === this.#name) this.#startAhead(command, args);
    });
    return child;
  }

  #startAhead(command: string, args: string[]): void {
    while (this.#waiting.size < AHEAD) {
      const child = startChild(command, args);
      this.#waiting.add(child);
      // Whoever runs the program next starts it anew then, and hears the reason.
      child.once('error', () => this.#waiting.delete(child));
      child.once('exit', () => this.#waiting.delete(child));
    }
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.close(), KEPT_MS).unref();
  }
}

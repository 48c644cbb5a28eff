import type { ChildProcess } from 'node:child_process';
import type { ProcessOptions } from '../shared/bridge.ts';
import { startChild } from './processes.ts';

/** Short runs in a row end sooner than a program starts. */
const AHEAD = 2;
const KEPT_MS = 60_000;

/** Programs that run again and again: the next ones have started already, and wait for their input. */
export class NextPrograms {
  #name = '';
  readonly #waiting = new Set<ChildProcess>();
  #timer: NodeJS.Timeout | undefined;

  start(command: string, args: string[], options: ProcessOptions): ChildProcess {
    const { runsAgain, env, cwd, input } = options;
    const isPlain = runsAgain && cwd === undefined && !Object.keys(env ?? {}).length;
    if (isPlain) this.#turnTo(JSON.stringify([command, ...args]));
    const [ready] = isPlain ? this.#waiting : [];
    if (ready) this.#waiting.delete(ready);
    const child = ready ?? startChild(command, args, options);
    child.stdin!.end(input);
    if (isPlain) this.#startAhead(command, args);
    return child;
  }

  /** Ends the programs that wait. */
  close(): void {
    clearTimeout(this.#timer);
    for (const child of this.#waiting) child.kill();
    this.#waiting.clear();
  }

  #turnTo(name: string): void {
    if (name !== this.#name) this.close();
    this.#name = name;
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

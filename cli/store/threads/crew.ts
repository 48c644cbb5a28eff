import type { Worker } from 'node:worker_threads';
import { Failure } from '../../failure.ts';
import { withPieces } from '../disk/digest.ts';
import { startJobs, type JobModule, type Jobs } from './jobs.ts';

/** Texts in shared memory, so that they aren't copied to every thread. */
export interface Tasks {
  bytes: SharedArrayBuffer;
  /** Where each text ends. */
  ends: Uint32Array;
}

export interface Order {
  id: number;
  job: string;
  tasks: Tasks;
  /** Shared by all threads: the index of the next free task, and how many blocks of large files they have read. */
  counts: Int32Array;
  /** Set to 1 once a helper has started on this order. */
  begun: Int32Array;
}

/** Large files count in blocks, so that 32 bits are enough. */
export const blockSize = 2 ** 16;

/** Hears how many tasks have begun, and how many blocks of large files have been read. */
export type OnTask = (begun: number, blocks: number) => void;

/** Selects the module for the orders that follow. */
export interface Assignment {
  module: JobModule;
  setting: unknown;
}

export type Part = { id: number } & (
  | { results: [task: number, result: unknown][] }
  | { error: { category?: string | undefined; message: string; [key: string]: unknown } }
);

export function tasksOf(texts: readonly (string | Buffer)[]): Tasks {
  const parts = texts.map((text) => (typeof text === 'string' ? Buffer.from(text) : text));
  const bytes = new SharedArrayBuffer(parts.reduce((sum, part) => sum + part.length, 0));
  const all = Buffer.from(bytes);
  const ends = new Uint32Array(parts.length);
  let end = 0;
  parts.forEach((part, i) => {
    all.set(part, end);
    ends[i] = end += part.length;
  });
  return { bytes, ends };
}

export const textOf = ({ bytes, ends }: Tasks, i: number): string =>
  Buffer.from(bytes).toString('utf8', i ? ends[i - 1] : 0, ends[i]);

/** Runs tasks until none is left. Calls `onStep` before each, and after each piece of a large file. */
export async function takePart(
  jobs: Jobs,
  { id, job, tasks, counts, begun }: Order,
  onStep?: () => void,
): Promise<Part> {
  const results: [number, unknown][] = [];
  Atomics.store(begun, 0, 1);
  const onPiece = (length: number): void => {
    Atomics.add(counts, 1, Math.ceil(length / blockSize));
    onStep?.();
  };
  try {
    for (let i = 0; (i = Atomics.add(counts, 0, 1)) < tasks.ends.length;) {
      onStep?.();
      const result = withPieces(onPiece, () => jobs[job]!(textOf(tasks, i)));
      results.push([i, result instanceof Promise ? await result : result]);
    }
    return { id, results };
  } catch (error) {
    // Marks all tasks as taken, so that the other threads stop.
    Atomics.store(counts, 0, tasks.ends.length);
    const { message, stack, code, path, category } = error as NodeJS.ErrnoException & Partial<Failure>;
    return { id, error: { message, stack, code, path, category } };
  }
}

/** A thread pool for lists of tasks. The calling thread works too, and alone when `helpersWanted` is 0. */
export class Crew {
  private readonly jobs: Jobs;
  private readonly helpers: Worker[];
  /** The helpers that have run tasks: only these can have anything to flush. */
  private readonly involved = new Set<Worker>();

  /** A worker takes a tenth of a second to start, so short work should ask for few. */
  static async start(module: JobModule, setting: unknown, helpersWanted: number): Promise<Crew> {
    const helpers = takeHelpers(module, setting, helpersWanted);
    return new Crew(await startJobs(module, setting, false), helpers);
  }

  private constructor(jobs: Jobs, helpers: Worker[]) {
    this.jobs = jobs;
    this.helpers = helpers;
  }

  /** Runs a job on all tasks, and returns the results in their order. */
  async share<R>(job: string, tasks: Tasks, onTask?: OnTask): Promise<R[]> {
    const counts = counters();
    const onStep = onTask && ((): void => onTask(counts[0]!, counts[1]!));
    const asked = this.helpers.map((helper) => {
      const order = orderFor(job, tasks, counts);
      return { helper, order, part: ask(helper, order) };
    });
    const parts = [await takePart(this.jobs, orderFor(job, tasks, counts), onStep)];
    // No task is left for this thread, but others may go on with a large file.
    const timer = onStep && setInterval(onStep, 100);
    try {
      for (const { helper, order, part } of asked) {
        // A worker that is still starting finds no tasks left: don't wait for it.
        if (!Atomics.load(order.begun, 0)) continue;
        this.involved.add(helper);
        parts.push(await answer(helper, part));
      }
    } finally {
      clearInterval(timer);
    }
    const results: R[] = [];
    for (const part of parts) for (const [i, result] of resultsOf(part)) results[i] = result as R;
    return results;
  }

  /** Runs a job once on every thread that took part. */
  async all(job: string): Promise<void> {
    const once = tasksOf(['']);
    const others = [...this.involved].map((helper) => answer(helper, ask(helper, orderFor(job, once, counters()))));
    resultsOf(await takePart(this.jobs, orderFor(job, once, counters())));
    for (const part of await Promise.all(others)) resultsOf(part);
  }

  /** Returns the workers to the pool. */
  [Symbol.dispose](): void {
    idle.push(...this.helpers.splice(0));
  }
}

/** Tasks leave only short-lived garbage, so a small young generation is enough and saves memory. */
const resourceLimits = { maxYoungGenerationSizeMb: 4 };

/** Workers that no crew uses. */
const idle: Worker[] = [];

function takeHelpers(module: JobModule, setting: unknown, wanted: number): Worker[] {
  if (wanted <= 0) return [];
  // Not imported above: most runs need no workers.
  const { Worker } = process.getBuiltinModule('node:worker_threads');
  const { availableParallelism } = process.getBuiltinModule('node:os');
  while (idle.length < Math.min(availableParallelism() - 1, wanted)) {
    const helper = new Worker(new URL('./crew-worker.ts', import.meta.url), { resourceLimits });
    helper.unref();
    idle.push(helper);
  }
  const helpers = idle.splice(0, wanted);
  for (const helper of helpers) helper.postMessage({ module, setting } satisfies Assignment);
  return helpers;
}

let lastId = 0;

const orderFor = (job: string, tasks: Tasks, counts: Int32Array): Order => {
  return { id: ++lastId, job, tasks, counts, begun: counters() };
};

const counters = (): Int32Array => new Int32Array(new SharedArrayBuffer(8));

function resultsOf(part: Part): [number, unknown][] {
  // `postMessage` loses the class of an error.
  if ('error' in part) throw Object.assign(part.error.category ? new Failure('refused', '') : new Error(), part.error);
  return part.results;
}

function ask(helper: Worker, order: Order): Promise<Part> {
  const part = new Promise<Part>((resolve, reject) => {
    const onMessage = (each: Part): void => {
      if (each.id !== order.id) return;
      helper.off('message', onMessage).off('error', reject);
      resolve(each);
    };
    helper.on('message', onMessage).on('error', reject);
  });
  // Avoids an unhandled rejection when nobody waits for this worker.
  part.catch(() => {});
  helper.postMessage(order);
  return part;
}

/** Workers are unreferenced, so that idle ones don't keep the process alive: reference one while waiting for it. */
async function answer(helper: Worker, part: Promise<Part>): Promise<Part> {
  helper.ref();
  try {
    return await part;
  } finally {
    helper.unref();
  }
}

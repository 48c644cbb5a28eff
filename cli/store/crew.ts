import type { Worker } from 'node:worker_threads';
import { Failure } from '../failure.ts';

/** What a thread can do: each job takes one task, a text, and returns something that can be copied, or promises it. */
export type Jobs = Readonly<Record<string, (task: string) => unknown>>;

/** The modules that know jobs, each loaded only where it is needed. */
const modules = {
  scan: () => import('./scan-job.ts'),
  store: () => import('./store-job.ts'),
  place: () => import('./place-job.ts'),
  supply: () => import('./supply-job.ts'),
};
export type JobModule = keyof typeof modules;

export async function startJobs(module: JobModule, setting: unknown, isHelper: boolean): Promise<Jobs> {
  const { start } = await modules[module]();
  return start(setting as never, isHelper);
}

/** Texts in memory that all threads see, so that none of them is copied to a thread that doesn't read it. */
export interface Tasks {
  bytes: SharedArrayBuffer;
  /** Where each text ends. */
  ends: Uint32Array;
}

export interface Order {
  id: number;
  job: string;
  tasks: Tasks;
  /** The next task that nobody has taken. */
  next: Int32Array;
  /** Set by a helper that begins to take tasks. */
  begun: Int32Array;
}
/** Tells a helper what the orders that follow are about. */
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

/** Takes tasks until none is left. `onTask` hears of each before it begins. */
export async function takePart(
  jobs: Jobs,
  { id, job, tasks, next, begun }: Order,
  onTask?: (i: number) => void,
): Promise<Part> {
  const results: [number, unknown][] = [];
  Atomics.store(begun, 0, 1);
  try {
    for (let i = 0; (i = Atomics.add(next, 0, 1)) < tasks.ends.length;) {
      onTask?.(i);
      const result = jobs[job]!(textOf(tasks, i));
      results.push([i, result instanceof Promise ? await result : result]);
    }
    return { id, results };
  } catch (error) {
    // Whoever meets a fault takes what is left, so that the others stop.
    Atomics.store(next, 0, tasks.ends.length);
    const { message, stack, code, path, category } = error as NodeJS.ErrnoException & Partial<Failure>;
    return { id, error: { message, stack, code, path, category } };
  }
}

/** Several threads that share out tasks. This thread works too, and alone when the work isn't worth more. */
export class Crew {
  private readonly jobs: Jobs;
  private readonly helpers: Worker[];
  /** The helpers that have done something, and so may have something to finish. */
  private readonly involved = new Set<Worker>();

  /** A helper takes a tenth of a second to start, so few of them pay where the work is done soon. */
  static async start(module: JobModule, setting: unknown, helpersWanted: number): Promise<Crew> {
    const helpers = takeHelpers(module, setting, helpersWanted);
    return new Crew(await startJobs(module, setting, false), helpers);
  }

  private constructor(jobs: Jobs, helpers: Worker[]) {
    this.jobs = jobs;
    this.helpers = helpers;
  }

  /** The results in the order of the tasks. `onTask` hears of those that this thread takes. */
  async share<R>(job: string, tasks: Tasks, onTask?: (i: number) => void): Promise<R[]> {
    const next = counter();
    const asked = this.helpers.map((helper) => {
      const order = orderFor(job, tasks, next);
      return { helper, order, part: ask(helper, order) };
    });
    const parts = [await takePart(this.jobs, orderFor(job, tasks, next), onTask)];
    for (const { helper, order, part } of asked) {
      // One that has not begun when all tasks are taken finds none any more.
      if (!Atomics.load(order.begun, 0)) continue;
      this.involved.add(helper);
      parts.push(await answer(helper, part));
    }
    const results: R[] = [];
    for (const part of parts) for (const [i, result] of resultsOf(part)) results[i] = result as R;
    return results;
  }

  /** Has every thread that took part do the same once. */
  async all(job: string): Promise<void> {
    const once = tasksOf(['']);
    const others = [...this.involved].map((helper) => answer(helper, ask(helper, orderFor(job, once, counter()))));
    resultsOf(await takePart(this.jobs, orderFor(job, once, counter())));
    for (const part of await Promise.all(others)) resultsOf(part);
  }

  /** Leaves the helpers to other crews. */
  release(): void {
    idle.push(...this.helpers.splice(0));
  }
}

/** What a task leaves behind is soon cleared away, so that a helper needs little room. */
const resourceLimits = { maxYoungGenerationSizeMb: 4 };

/** Helpers that have nothing to do at the moment. */
const idle: Worker[] = [];

function takeHelpers(module: JobModule, setting: unknown, wanted: number): Worker[] {
  if (wanted <= 0) return [];
  // Loaded here, since most runs work alone.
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

const orderFor = (job: string, tasks: Tasks, next: Int32Array): Order => {
  return { id: ++lastId, job, tasks, next, begun: counter() };
};

const counter = (): Int32Array => new Int32Array(new SharedArrayBuffer(4));

function resultsOf(part: Part): [number, unknown][] {
  // What was thrown loses its class on the way between threads.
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
  // Nobody may wait for this helper; then its failure doesn't matter.
  part.catch(() => {});
  helper.postMessage(order);
  return part;
}

/** Waits for a helper, which otherwise doesn't keep the program running. */
async function answer(helper: Worker, part: Promise<Part>): Promise<Part> {
  helper.ref();
  try {
    return await part;
  } finally {
    helper.unref();
  }
}

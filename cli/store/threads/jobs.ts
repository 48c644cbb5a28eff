/** Functions by name that worker threads can run. Each takes a text; its result must survive `postMessage`. */
export type Jobs = Readonly<Record<string, (task: string) => unknown>>;

/** The modules that define jobs, imported on demand. */
const modules = {
  scan: () => import('../scan/scan-job.ts'),
  keep: () => import('../working/keep-job.ts'),
  place: () => import('../working/place-job.ts'),
  supply: () => import('../contents/supply-job.ts'),
};
export type JobModule = keyof typeof modules;

export async function startJobs(module: JobModule, setting: unknown, isHelper: boolean): Promise<Jobs> {
  const { start } = await modules[module]();
  return start(setting as never, isHelper);
}

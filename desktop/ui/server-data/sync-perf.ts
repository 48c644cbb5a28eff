/** Says in the log how long a step of a sync has taken, however it ended. */
export async function timeSync<T>(step: string, work: () => Promise<T>): Promise<T> {
  const begun = performance.now();
  try {
    return await work();
  } finally {
    console.log(`[sync-perf] ${step}: ${(performance.now() - begun).toFixed(1)} ms`);
  }
}

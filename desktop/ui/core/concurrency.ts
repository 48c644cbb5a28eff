/**
 * Runs `work` over the items in their order, at most `limit` at a time. Results keep the places of their items; null
 * leaves a place empty. `onResult` takes the results instead. Without `onError` the first failure ends the call, while
 * work that has begun carries on.
 */
export async function mapWithConcurrency<T, R>(
  items: readonly T[],
  limit: number,
  work: (item: T) => Promise<R>,
  onResult?: (result: NonNullable<R>) => void,
  onError?: (error: unknown, item: T) => void,
): Promise<NonNullable<R>[]> {
  const results: NonNullable<R>[] = [];
  let next = 0;
  async function worker(): Promise<void> {
    while (next < items.length) {
      const place = next++;
      const item = items[place]!;
      let result: R;
      try {
        result = await work(item);
      } catch (error) {
        if (!onError) throw error;
        onError(error, item);
        continue;
      }
      if (result === null || result === undefined) continue;
      if (onResult) onResult(result);
      else results[place] = result;
    }
  }
  await Promise.all(Array.from({ length: Math.max(0, Math.min(limit, items.length)) }, worker));
  return results;
}

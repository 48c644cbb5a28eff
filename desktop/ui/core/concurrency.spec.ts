import { mapWithConcurrency } from './concurrency.ts';

const items = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9];

it('keeps a bounded number of calls running and results in their places', async () => {
  let running = 0;
  let most = 0;
  const results = await mapWithConcurrency(items, 3, async (item) => {
    most = Math.max(most, ++running);
    // Later items finish first.
    for (let turn = item; turn < 12; turn++) await Promise.resolve();
    running--;
    return item === 4 ? null : item * 10;
  });
  expect(most).toBe(3);
  expect(Object.entries(results)).toEqual(items.filter((item) => item !== 4).map((item) => [`${item}`, item * 10]));
});

it('hands results and failures over one by one', async () => {
  const odd = async (item: number) => (item % 2 ? Promise.reject(new Error(`${item}`)) : item);
  const [results, failed]: [number[], number[]] = [[], []];
  const returned = await mapWithConcurrency(
    items,
    4,
    odd,
    (result) => results.push(result),
    (_, item) => failed.push(item),
  );
  expect([returned, results, failed]).toEqual([[], [0, 2, 4, 6, 8], [1, 3, 5, 7, 9]]);
  await expect(mapWithConcurrency(items, 4, odd)).rejects.toThrow('1');
  expect(await mapWithConcurrency(items, 0, odd)).toEqual([]);
});

import { SingleFlight } from './single-flight.ts';

it('shares a run, and for what has changed since its begin a single one behind it', async () => {
  const flights = new SingleFlight<number>();
  const ends: (() => void)[] = [];
  const work = (): Promise<number> => {
    const number = ends.length;
    return new Promise((resolve, reject) => ends.push(() => (number ? resolve(number) : reject(new Error('no luck')))));
  };
  const first = flights.run('a', work);
  const joined = flights.run('a', work);
  const anew = [flights.runAnew('a', work), flights.runAnew('a', work), flights.run('a', work)];
  expect(ends).toHaveLength(1);
  ends[0]!();
  await expect(first).rejects.toThrow('no luck');
  await expect(joined).rejects.toThrow('no luck');
  await vi.waitFor(() => expect(ends).toHaveLength(2));
  const last = flights.runAnew('a', work);
  ends[1]!();
  expect(await Promise.all(anew)).toEqual([1, 1, 1]);
  await vi.waitFor(() => expect(ends).toHaveLength(3));
  ends[2]!();
  expect(await last).toBe(2);
  void flights.run('a', work);
  expect(ends).toHaveLength(4);
});

import { ThumbnailQueue } from './thumbnail-queue.ts';

/** A load that the test ends. */
function held() {
  const started: string[] = [];
  const ends = new Map<string, (url: string) => void>();
  const load = (path: string) => () => {
    started.push(path);
    return new Promise<string>((resolve) => ends.set(path, resolve));
  };
  return { started, end: (path: string, url = `picture of ${path}`) => ends.get(path)!(url), load };
}

beforeEach(() => vi.useFakeTimers());
const later = () => vi.advanceTimersByTimeAsync(100);

it('loads what was asked for last first, and no more than a view can hold', async () => {
  const queue = new ThumbnailQueue();
  const { started, end, load } = held();
  const paths = Array.from({ length: 300 }, (_, place) => String(place));
  for (const path of paths) queue.pictureOf(path, 1, load(path));
  await later();
  expect(started).toEqual(paths.slice(-16).reverse());
  end('290');
  await later();
  expect(started.at(-1)).toBe('283');
  for (let done = 0; done < started.length; done++) {
    end(started[done]!);
    await later();
  }
  expect([started.length, started.at(-1)]).toEqual([256, '44']);
});

it('keeps the old picture of a changed file until the new one is there', async () => {
  const queue = new ThumbnailQueue();
  const { started, end, load } = held();
  const shown = (stamp: number) => queue.pictureOf('boat', stamp, load(`boat ${stamp}`));
  shown(1);
  await later();
  end('boat 1');
  await later();
  expect([shown(1), shown(2)]).toEqual(['picture of boat 1', 'picture of boat 1']);
  await later();
  shown(2);
  end('boat 2');
  await later();
  expect([shown(2), started]).toEqual(['picture of boat 2', ['boat 1', 'boat 2']]);
});

it('leaves alone what has no picture until it is given another chance', async () => {
  const queue = new ThumbnailQueue();
  const { started, end, load } = held();
  const ask = async () => {
    queue.pictureOf('boat', 1, load('boat'));
    await later();
  };
  await ask();
  end('boat', '');
  await later();
  await ask();
  expect(started).toHaveLength(1);
  queue.retry();
  await ask();
  expect(started).toHaveLength(2);
});

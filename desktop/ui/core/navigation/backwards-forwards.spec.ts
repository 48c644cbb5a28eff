import { BackwardsForwardsService } from './backwards-forwards.service.ts';

let history: BackwardsForwardsService;
let at: number;

/** Goes on to the next place, as a person does. */
function move(to: number): void {
  const from = at;
  const go = (place: number) => async () => {
    await Promise.resolve();
    at = place;
  };
  history.stack(go(from), go(to));
  at = to;
}

beforeEach(() => {
  history = new BackwardsForwardsService();
  at = 0;
});

it('keeps the last ten moves, and drops the undone ones at a new move', async () => {
  expect(await history.goBackward()).toBe(false);
  for (let place = 1; place <= 11; place++) move(place);
  expect([history.depth(), history.position(), history.canGoForward()]).toEqual([10, 9, false]);
  await history.goBackward();
  await history.goBackward();
  expect([at, history.position(), history.canGoForward()]).toEqual([9, 7, true]);
  move(20);
  expect([history.depth(), await history.goForward()]).toEqual([9, false]);
  while (await history.goBackward());
  expect([at, history.position()]).toEqual([1, -1]);
});

it('takes two quick presses as two steps', async () => {
  for (const place of [1, 2, 3]) move(place);
  expect(await Promise.all([history.goBackward(), history.goBackward()])).toEqual([true, true]);
  expect([at, history.position()]).toEqual([1, 0]);
});

it('passes over places that are gone, and stays where it is when all are', async () => {
  const gone = () => Promise.reject(new Error('gone'));
  move(1);
  history.stack(gone, gone);
  move(3);
  at = 3;
  await history.goBackward();
  expect([at, await history.goBackward()]).toEqual([1, true]);
  expect([at, history.position()]).toEqual([0, -1]);
  await history.goForward();
  expect([await history.goForward(), at, history.position()]).toEqual([true, 3, 2]);
  history = new BackwardsForwardsService();
  history.stack(gone, gone);
  await expect(history.goBackward()).rejects.toThrow('gone');
  expect(history.position()).toBe(0);
});

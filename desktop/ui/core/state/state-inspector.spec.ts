import { type StateContributor, StateInspector } from './state-inspector.ts';

const contributor = (stateKey: string, getStateSnapshot: () => Record<string, unknown>): StateContributor => ({
  stateKey,
  stateDescription: `About ${stateKey}`,
  stateFields: { n: { type: 'number', doc: 'A number.' } },
  getStateSnapshot,
});

let n: number;
let inspector: StateInspector;

beforeEach(() => {
  n = 0;
  inspector = new StateInspector();
  inspector.register(contributor('b', () => ({ n: ++n })));
  inspector.register(contributor('a', () => ({})));
});

it('lists and reads every state in the order of registration', () => {
  expect(inspector.listState().map(({ key, description }) => [key, description])).toEqual([
    ['b', 'About b'],
    ['a', 'About a'],
  ]);
  expect(JSON.stringify(inspector.getAllState())).toBe('{"b":{"n":1},"a":{}}');
});

it('refuses a key that is taken, and names the keys it knows', async () => {
  expect(() => inspector.register(contributor('a', () => ({})))).toThrow("state key 'a' is already registered.");
  expect(() => inspector.getState('c')).toThrow("no state registered under 'c'. Known keys: a, b.");
  await expect(inspector.waitFor('c', () => true)).rejects.toThrow("no state registered under 'c'");
});

it('waits until a condition holds', async () => {
  expect(await inspector.waitFor('b', (state) => state['n'] === 3, 5000, 1)).toEqual({ n: 3 });
});

it.each([
  ['never holds', () => false, 1, ' Last observed state: {"n":1}'],
  [
    'throws to the end',
    () => {
      throw new Error('no such list');
    },
    1,
    ' Predicate last threw: no such list. Last observed state: {"n":1}',
  ],
])('gives up on a condition that %s, after one look at least', async (_what, predicate, looks, end) => {
  await expect(inspector.waitFor('b', predicate, 0)).rejects.toThrow(
    `StateInspector.waitFor('b') timed out after 0ms.${end}`,
  );
  expect(n).toBe(looks);
});

it('forgets an error of the condition that later went away', async () => {
  const once = (state: Record<string, unknown>): boolean => {
    if (state['n'] === 1) throw new Error('too early');
    return false;
  };
  const failure: unknown = await inspector.waitFor('b', once, 20, 5).catch((error: unknown) => error);
  expect(String(failure)).toContain('timed out after 20ms. Last observed state');
});

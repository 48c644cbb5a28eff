import { type StateContributor, StateInspector } from './state-inspector.ts';
import type { StateKey } from './state-key.ts';

const contributor = (stateKey: StateKey, getStateSnapshot: () => Record<string, unknown>): StateContributor => ({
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
  inspector.register(contributor('app.history', () => ({ n: ++n })));
  inspector.register(contributor('app.status', () => ({})));
});

it('lists and reads every state in one order, whichever came first', () => {
  expect(inspector.listState().map(({ key, description }) => [key, description])).toEqual([
    ['app.status', 'About app.status'],
    ['app.history', 'About app.history'],
  ]);
  expect(JSON.stringify(inspector.getAllState())).toBe('{"app.status":{},"app.history":{"n":1}}');
});

it('refuses a key that is taken, and names the keys it knows', async () => {
  expect(() => inspector.register(contributor('app.status', () => ({})))).toThrow(
    "state key 'app.status' is already registered.",
  );
  expect(() => inspector.getState('c')).toThrow("no state registered under 'c'. Known keys: app.history, app.status.");
  await expect(inspector.waitFor('c', () => true)).rejects.toThrow("no state registered under 'c'");
});

it('waits until a condition holds', async () => {
  expect(await inspector.waitFor('app.history', (state) => state['n'] === 3, 5000, 1)).toEqual({ n: 3 });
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
  await expect(inspector.waitFor('app.history', predicate, 0)).rejects.toThrow(
    `StateInspector.waitFor('app.history') timed out after 0ms.${end}`,
  );
  expect(n).toBe(looks);
});

it('forgets an error of the condition that later went away', async () => {
  const once = (state: Record<string, unknown>): boolean => {
    if (state['n'] === 1) throw new Error('too early');
    return false;
  };
  const failure: unknown = await inspector.waitFor('app.history', once, 20, 5).catch((error: unknown) => error);
  expect(String(failure)).toContain('timed out after 20ms. Last observed state');
});

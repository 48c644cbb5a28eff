import { MultiSelection } from './multi-selection.ts';

type Step = (selection: MultiSelection) => void;
const select =
  (key: string): Step =>
  (selection) =>
    selection.select(key);
const toggle =
  (key: string): Step =>
  (selection) =>
    selection.toggle(key);
const range =
  (keys: string, additive = false): Step =>
  (selection) =>
    selection.selectRange(keys.split(''), additive);
const prune =
  (keys: string): Step =>
  (selection) =>
    selection.pruneToLiveKeys(keys.split(''));

it.each<[string, Step[], string, string | null]>([
  ['the only key toggled away', [select('a'), toggle('a')], '', null],
  ['the active key toggled away', [select('a'), toggle('b'), toggle('b')], 'a', 'a'],
  ['the last of three toggled away', [select('a'), toggle('b'), toggle('c'), toggle('c')], 'ab', 'a'],
  ['another key toggled away', [select('a'), toggle('b'), toggle('a')], 'b', 'b'],
  ['a range in place of the selection', [select('a'), range('ca')], 'ca', 'a'],
  ['a range without its anchor', [select('a'), range('cd')], 'cd', 'a'],
  ['a key toggled after a range without its anchor', [select('a'), range('cd'), toggle('d')], 'c', 'a'],
  ['a range added', [select('b'), toggle('a'), range('abc', true)], 'bac', 'a'],
  ['a key removed and added again', [select('a'), toggle('b'), toggle('a'), toggle('a')], 'ba', 'a'],
  ['everything gone from the list', [select('a'), toggle('b'), prune('')], '', null],
  ['the active key gone from the list', [select('a'), toggle('b'), toggle('c'), prune('ba')], 'ab', 'a'],
  ['nothing gone from the list', [select('a'), toggle('b'), prune('cba')], 'ab', 'b'],
])('%s', (_, steps, keys, active) => {
  const selection = new MultiSelection();
  for (const step of steps) step(selection);
  expect([selection.getAll().join(''), selection.getActive()]).toEqual([keys, active]);
});

import { PayloadValidator } from '../commands/payload-validator.ts';
import { type AssertionOp, evaluateAssertion, parseAssertion, readValuePath } from './script-assertions.ts';

it.each([
  ['', { a: 1 }, { a: 1 }],
  ['files.0.path', { files: [{ path: 'sail' }] }, 'sail'],
  ['files.1', { files: [0] }, undefined],
  ['files.length', { files: [0] }, undefined],
  ['toString', {}, undefined],
  ['a.b', { a: null }, undefined],
  ['a.0', { a: 'text' }, undefined],
])('reads the path "%s"', (path, value, found) => {
  expect(readValuePath(value, path)).toEqual(found);
});

it.each<[AssertionOp, unknown, unknown, string]>([
  ['exists', 0, undefined, ''],
  ['exists', null, true, 'expected app.x.n to exist, but it is null'],
  ['exists', undefined, 1, ''],
  ['exists', 'a', false, 'expected app.x.n not to exist, but it is "a"'],
  ['eq', { a: [1] }, { a: [1] }, ''],
  ['eq', { a: undefined }, { b: undefined }, 'expected app.x.n to equal {}, got {}'],
  ['eq', '1', 1, 'expected app.x.n to equal 1, got "1"'],
  ['ne', [1], [1], 'expected app.x.n not to equal [1]'],
  ['gt', 2, 1, ''],
  ['gte', 1, 2, 'expected app.x.n gte 2, got 1'],
  ['lt', '1', 2, `'lt' needs a number on both sides — app.x.n is "1" and the expected value is 2`],
  ['lte', 2, 2, ''],
  ['contains', [{ a: 1 }], { a: 1 }, ''],
  ['contains', 'sails', 'sail', ''],
  ['contains', 'sails', 'mast', 'expected app.x.n to contain "mast", got "sails"'],
  ['contains', 'a1', 1, `'contains' against the string app.x.n needs a string, got 1`],
  ['contains', undefined, 1, `'contains' needs a string or an array — app.x.n is undefined`],
  ['matches', 'Sail 12', '\\d+$', ''],
  ['matches', 'Sail', 'sail', 'expected app.x.n to match "sail", got "Sail"'],
  ['matches', 'a', '(', `'matches' pattern "(" is not a valid regular expression`],
  ['matches', 'a', 1, `'matches' needs a pattern string, got 1`],
  ['matches', 1, 'a', `'matches' needs a string — app.x.n is 1`],
])('%s of %o against %o: %s', (op, actual, value, message) => {
  const result = evaluateAssertion({ kind: 'state', stateKey: 'app.x', path: 'n', op, value }, actual);
  expect(result).toEqual({ target: 'app.x.n', op, expected: value, actual, passed: !message, message });
});

it.each([
  [
    { state: 's', result: 'r', op: 'eq' },
    "'state' and 'result' are mutually exclusive — an assertion reads one or the other",
  ],
  [{ state: '', op: 'eq' }, "one of 'state' (with 'field') or 'result' is required"],
  [{ state: 's', op: 'eq' }, "'field' is required alongside 'state'"],
  [{ result: 'r', field: 'f', op: 'eq' }, "'field' belongs with 'state'; a result assertion puts its path in 'result'"],
  [
    { result: 'r', op: 'eq', value: ['${x}'] },
    "a.value[0] references '${x}', which is not defined in 'vars' or the environment",
  ],
])('refuses the assertion %o', (record, problem) => {
  const parent = new PayloadValidator({});
  expect(parseAssertion(record, {}, parent, 'a')).toBeUndefined();
  expect(parent.result(0)).toEqual({ outcome: 'invalid', error: `a: ${problem}` });
});

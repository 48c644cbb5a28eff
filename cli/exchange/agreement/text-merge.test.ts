import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mergeTexts } from './text-merge.ts';

const lines = (text: string): string => text.replaceAll(' ', '\n');

for (const { what, mine, base, other, merged } of [
  { what: 'different places', mine: 'A b c d', base: 'a b c d', other: 'a b c D', merged: 'A b c D' },
  { what: 'the same place', mine: 'A b c', base: 'a b c', other: 'X b c', merged: undefined },
  { what: 'the same change', mine: 'A b c', base: 'a b c', other: 'A b C', merged: 'A b C' },
  { what: 'a deletion and an addition', mine: 'b c d', base: 'a b c d', other: 'a b c d e', merged: 'b c d e' },
  { what: 'changed and deleted', mine: 'a B c', base: 'a b c', other: 'a c', merged: undefined },
  { what: 'lines that repeat', mine: '} x } } }', base: '} } } }', other: '} } } } y', merged: '} x } } } y' },
  { what: 'moved lines', mine: 'c a b d', base: 'a b c d', other: 'a b c d e', merged: 'c a b d e' },
  { what: 'an empty base', mine: 'a', base: '', other: 'b', merged: undefined },
]) {
  test(`merging ${what}`, () => {
    const result = mergeTexts(lines(`${mine} `), lines(base && `${base} `), lines(`${other} `));
    assert.equal(result, merged && lines(`${merged} `));
  });
}

test('a last line without a break and Windows line ends stay as they are', () => {
  assert.equal(mergeTexts('A\r\nb\r\nc', 'a\r\nb\r\nc', 'a\r\nb\r\nc\r\nd'), 'A\r\nb\r\nc\r\nd');
});

test('long texts of lines that are all alike end soon', () => {
  const same = '\n'.repeat(20_000);
  assert.equal(mergeTexts(`x\n${same}`, same, `${same}y\n`), undefined);
  const numbered = Array.from({ length: 100_000 }, (_, i) => (i % 3 ? `${i}\n` : '}\n')).join('');
  assert.equal(mergeTexts(`x\n${numbered}`, numbered, `${numbered}y\n`), `x\n${numbered}y\n`);
});

test('one side may add any number of lines', () => {
  const added = '}\n'.repeat(300_000);
  assert.equal(mergeTexts('A\nb\n', 'a\nb\n', `a\nb\n${added}`), `A\nb\n${added}`);
});

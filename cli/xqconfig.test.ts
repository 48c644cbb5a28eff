import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseValues, withValues } from './xqconfig.ts';

test('values are read whatever stands around them', () => {
  const text = '# XQPORT=no\r\nXQPORT = localhost:1666 \r\nxquser=ann=b\nnonsense\nXQUSER=last\n';
  assert.deepEqual(
    [...parseValues(text)],
    [
      ['XQPORT', 'localhost:1666'],
      ['XQUSER', 'last'],
    ],
  );
});

for (const [before, values, after] of [
  ['', { A: '1' }, 'A=1\n'],
  ['# mine\nA=0\nB=2', { A: '1' }, '# mine\nA=1\nB=2\n'],
  ['A=0\r\nB=2\r\n', { A: '1', C: '3' }, 'A=1\r\nB=2\r\nC=3\n'],
  ['A=0\nB=2\nA=9\n', { A: '1' }, 'A=1\nB=2\n'],
  ['A=0\nB=2\n', { A: '', C: '' }, 'B=2\n'],
] as const)
  test(`${JSON.stringify(before)} with ${JSON.stringify(values)}`, () => {
    assert.equal(withValues(before, new Map(Object.entries(values))), after);
  });

import './testing/one-case.ts';
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { play, playRounds, tell, type Step } from './testing/play.ts';

test('no work is lost: another spelling changed, and an older version restored', async () => {
  const steps: Step[] = [
    ['respell', 'a'],
    ['edit', 'a'],
    ['restore', 2, 'keep-new'],
  ];
  assert.equal(tell(await play({ oneCase: true, before: false, track: ['a'] }, steps)), '');
});

test('whatever people do costs no work where the case of letters makes no difference', (context) =>
  playRounds(context, true));

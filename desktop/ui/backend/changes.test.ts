import assert from 'node:assert/strict';
import { test } from 'node:test';
import { askUnchanged, noteEnd } from './changes.ts';

const cases: [args: string, asks: number][] = [
  ['list changelists pending --workdir /w', 1],
  ['describe fstat . --workdir /w', 1],
  ['sync changelist --preview --workdir /w', 1],
  ['sync thumb a.png --workdir /w', 1],
  ['sync changelist --workdir /w', 2],
  ['submit cl 7 --workdir /w', 2],
  ['checkout a.png --workdir /w', 2],
];
for (const [args, asks] of cases)
  test(`a question during "${args}" is asked ${asks} times`, async () => {
    let asked = 0;
    await askUnchanged(async () => {
      if (!asked++) noteEnd(args.split(' '));
    });
    assert.equal(asked, asks);
  });

import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isSafePath, View } from './view.ts';

const view = new View([
  { local: '', depot: '//depot/main/' },
  { local: 'lib/', depot: '//depot/shared/lib/' },
  { local: 'lib/own.txt', depot: '//depot/main/lib/own.txt' },
  { local: 'secret/', depot: undefined },
]);

for (const [local, depot] of [
  ['art/hero.png', '//depot/main/art/hero.png'],
  ['a #1 @2x 100%*.png', '//depot/main/a %231 %402x 100%25%2A.png'],
  ['%23', '//depot/main/%2523'],
  ['ü/ö ä', '//depot/main/ü/ö ä'],
  ['lib/a.txt', '//depot/shared/lib/a.txt'],
  ['lib/own.txt', '//depot/main/lib/own.txt'],
] as const)
  test(`${local} is ${depot}`, () => {
    assert.equal(view.toDepot(local), depot);
    assert.equal(view.toLocal(depot), local);
  });

test('what a later line hides or leaves out has no place', () => {
  for (const path of ['//depot/main/lib/a.txt', '//depot/main/secret/a', '//depot/mainly', '//depot/other/a'])
    assert.equal(view.toLocal(path), undefined, path);
  assert.equal(view.toDepot('secret/a'), undefined);
  assert.deepEqual(view.rangesBelow('lib/x'), [
    { path: '//depot/shared/lib/x/', below: true },
    { path: '//depot/main/lib/x/', below: true },
  ]);
  assert.deepEqual(view.rangesBelow(''), [
    { path: '//depot/shared/lib/', below: true },
    { path: '//depot/main/', below: true },
  ]);
});

test('no name from a server leads out of the workspace, into its store or to its settings', () => {
  const wrong = [
    '',
    '../a',
    'a/../../b',
    '/etc/x',
    'a//b',
    './a',
    '.orvik/state.json',
    'a/.ORVIK/x',
    '.xqconfig',
    'a\\b',
    'a\0',
    ...(process.platform === 'linux' ? [`a/${'長'.repeat(86)}`] : []),
  ];
  for (const path of wrong) {
    assert.equal(isSafePath(path), false, path);
    assert.equal(view.toLocal(`//depot/main/${path}`), undefined, path);
  }
});

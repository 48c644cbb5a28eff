import assert from 'node:assert/strict';
import { resolve } from 'node:path';
import { test } from 'node:test';
import { readFlagValue, workspaceDirFromArgv } from './command-line.ts';
import { exitCodeOf, readScriptModeOptions } from './script-mode.ts';

test('switches take their value behind "=" or as the next argument', () => {
  assert.equal(readFlagValue(['--x', '--script=a=b', '--script', 'c'], '--script'), 'a=b');
  assert.equal(readFlagValue(['--script-out', 'o', '--script', 'c'], '--script'), 'c');
  assert.equal(readFlagValue(['--script'], '--script'), '');
});

test('a workspace folder is never another switch', () => {
  for (const [argv, dir] of [
    [['--open-workspace=/a b'], '/a b'],
    [['--open-workspace', '/a'], '/a'],
    [['--open-workspace', '--serve'], ''],
    [['--open-workspace'], ''],
    [['--open-workspace=', '/a'], ''],
    [['/a'], ''],
  ] as const)
    assert.equal(workspaceDirFromArgv([...argv]), dir, argv.join(' '));
});

test('a script run has a result file and a time limit of its own accord', () => {
  assert.equal(readScriptModeOptions(['--serve']), null);
  const usual = { scriptPath: resolve('c.json'), outPath: resolve('c.json.result.json'), timeoutMs: 300_000 };
  assert.deepEqual(readScriptModeOptions(['--script=c.json', '--script-timeout=soon']), usual);
  assert.deepEqual(readScriptModeOptions(['--script', 'c.json', '--script-out', 'o', '--script-timeout', '5']), {
    ...usual,
    outPath: resolve('o'),
    timeoutMs: 5,
  });
});

test('a run that never happened is told from one that failed', () => {
  assert.deepEqual(
    [{ passed: true }, { passed: false }, {}, { passed: true, abortReason: 'bootFailed' }].map(exitCodeOf),
    [0, 1, 1, 2],
  );
});

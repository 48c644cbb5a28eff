import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { command, findCommand, parse } from './grammar.ts';

const nothing = (): string => '';
const save = command({
  words: 'save',
  help: '',
  names: { target: 'one', paths: 'any' },
  options: { message: { value: 'TEXT', help: '' }, tag: { value: 'TAG', many: true, help: '' }, force: { help: '' } },
  run: nothing,
});

for (const [args, expected] of [
  ['save T', { target: 'T', paths: [], message: undefined, tag: [], force: false }],
  ['save --force T a --message m b', { target: 'T', paths: ['a', 'b'], message: 'm', tag: [], force: true }],
  ['save T --message --force', { target: 'T', paths: [], message: '--force', tag: [], force: false }],
  ['save T --message=a=b --tag x --tag=y', { target: 'T', paths: [], message: 'a=b', tag: ['x', 'y'], force: false }],
  ['save T -x -- --unknown --force=1', { target: 'T', paths: ['-x', '--unknown', '--force=1'], tag: [], force: false }],
  ['save -- --force --workdir', { target: '--force', paths: ['--workdir'], tag: [], force: false }],
] as const) {
  test(`reads: ${args}`, () => {
    const { input } = parse(save, args.split(' '));
    assert.deepEqual(input, {
      message: undefined,
      format: undefined,
      help: false,
      workdir: process.cwd(),
      isHere: true,
      ...expected,
    });
  });
}

test('any number of names is read', () => {
  const paths = Array.from({ length: 200_000 }, (_, i) => `${i}`);
  assert.deepEqual(parse(save, ['save', '--', 'T', ...paths]).input['paths'], paths);
});

test('an option that a command lacks is no name, unless there is such a file', () => {
  const workdir = mkdtempSync(join(tmpdir(), 'orvik-'));
  try {
    const read = (...args: string[]): unknown =>
      parse(save, ['save', 'T', ...args, '--workdir', workdir]).input['paths'];
    for (const wrong of ['--preview', '--force=1', '--constructor'])
      assert.throws(() => read('a', wrong), { message: new RegExp(`^There is no option ${wrong} here`) });
    writeFileSync(join(workdir, '--preview'), '');
    assert.deepEqual(read('a', '--preview'), ['a', '--preview']);
  } finally {
    rmSync(workdir, { recursive: true });
  }
});

test('what is missing or too much is named', () => {
  assert.throws(() => parse(save, ['save']), /TARGET is missing. Usage: orvik save TARGET \[PATHS...\]/);
  assert.throws(() => parse(save, ['save', 'T', '--message']), /--message needs a value: TEXT/);
  const alone = command({ words: 'list things', help: '', run: nothing });
  assert.throws(() => parse(alone, ['list', 'things', 'x']), /Unexpected argument: x/);
});

test('the command with the most fitting words is chosen', () => {
  const longer = command({ words: 'save all', help: '', run: nothing });
  assert.equal(findCommand([save, longer], ['save', 'all', 'x']), longer);
  assert.equal(findCommand([longer, save], ['save', 'x']), save);
  assert.equal(findCommand([save, longer], ['saves']), undefined);
});

import assert from 'node:assert/strict';
import { chmodSync, mkdirSync, renameSync, rmSync, statSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { Workspace } from '../../testing.ts';
import { hasNoModules } from '../testing.ts';
import { folderPrints } from './many-files.ts';

test('the print of a folder changes with anything in it', { skip: hasNoModules() }, async () => {
  using workspace = await Workspace.make();
  const { root } = workspace;
  const at = (name: string): string => join(root, 'art', name);
  const print = (path: string): number => folderPrints(root, [path])[0]!;
  for (const folder of ['art/one', 'art/two']) mkdirSync(join(root, folder), { recursive: true });
  for (const file of ['a', 'b', 'one/c', 'two/d']) writeFileSync(at(file), 'old');

  const changes: Record<string, () => void> = {
    'another content with the old time': () => {
      const { atime, mtime } = statSync(at('a'));
      writeFileSync(at('a'), 'new');
      utimesSync(at('a'), atime, mtime);
    },
    'another size': () => writeFileSync(at('a'), 'longer'),
    'another name': () => renameSync(at('a'), at('A')),
    'other rights': () => chmodSync(at('A'), 0o700),
    'a file more': () => writeFileSync(at('e'), ''),
    'a file less': () => rmSync(at('A')),
    'a folder for a file': () => (rmSync(at('b')), mkdirSync(at('b'))),
    'a link for a folder': () => (rmSync(at('b'), { recursive: true }), symlinkSync('one', at('b'))),
  };
  const seen = [print('art')];
  assert.ok(seen[0]);
  for (const [what, change] of Object.entries(changes)) {
    change();
    seen.push(print('art'));
    assert.equal(new Set(seen).size, seen.length, what);
  }
  assert.equal(print('art'), seen.at(-1));

  // Two folders that change places look different, too.
  const [one, two] = folderPrints(root, ['art/one', 'art/two']);
  for (const [from, to] of [
    ['one', 'three'],
    ['two', 'one'],
    ['three', 'two'],
  ])
    renameSync(at(from!), at(to!));
  assert.deepEqual(
    [one, two].filter((each) => [...folderPrints(root, ['art/one', 'art/two'])].includes(each!)),
    [],
  );
  // Symlinks aren't followed.
  assert.deepEqual([...folderPrints(root, ['art/b', 'gone'])], [0, 0]);
});

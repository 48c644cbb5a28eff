import assert from 'node:assert/strict';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { Workspace } from '../../testing.ts';
import { openStore } from '../state/state.ts';
import type { OnFile } from '../threads/tasks.ts';
import { keepFiles } from './keep.ts';
import { carryOut, markMoment } from './working-copy.ts';

test('progress follows the bytes, also within one file, and never goes back', async () => {
  using workspace = await Workspace.make();
  const film = 'film'.repeat(6 * 2 ** 20);
  const small = Array.from({ length: 150 }, (_, i) => [`new/${i}`, `${i}`]);
  workspace.write({ 'film.mov': film, 'new/trailer.mov': film.slice(2 ** 23), ...Object.fromEntries(small) });
  const store = openStore(workspace.root);
  const follow = async <T>(work: (onFile: OnFile) => Promise<T>): Promise<[result: T, shares: number[]]> => {
    const shares: number[] = [];
    const result = await work((_path, done) => shares.push(done));
    assert.deepEqual(
      shares,
      shares.toSorted((a, b) => a - b),
    );
    assert.ok(shares[0]! >= 0 && shares.at(-1)! <= 1);
    return [result, shares];
  };
  const [, alone] = await follow((onFile) => keepFiles(store, ['film.mov'], onFile));
  assert.deepEqual(
    alone.map((share) => Math.round(share * 6)),
    [0, 1, 2, 3, 4, 5, 6],
  );

  const paths = ['film.mov', 'new/trailer.mov', ...small.map(([path]) => path!)];
  const [kept] = await follow((onFile) => keepFiles(store, paths, onFile));
  rmSync(join(workspace.root, 'new'), { recursive: true });
  const since = await markMoment(store.folder);
  const [left, shares] = await follow((onFile) => carryOut(store, { writes: [...kept], deletes: [], since, onFile }));
  assert.deepEqual(left, { lost: [], changed: [], fixed: [] });
  // Each film alone is more than a third of it.
  assert.ok(shares.filter((share) => share > 0.1 && share < 0.9).length > 5, shares.join(' '));
});

import assert from 'node:assert/strict';
import { test } from 'node:test';
import { tempFolder } from '../../../test/temp-folder.ts';
import { differences, type Edit, type Item } from '../../store/contents/tree.ts';
import { pick, seedChance } from '../../testing.ts';
import { Trees } from './layers.ts';

test('a version is rebased as if its changes were made again on what the server has given', (context) => {
  context.diagnostic(`ORVIK_SEED=${seedChance()}`);
  const folder = tempFolder(context);
  const trees = new Trees(folder);
  const filesIn = (tree: string): string[] =>
    Array.from(trees.reader.files(tree), ([path, { hash }]) => path + hash).sort();
  const change = (tree: string): string => {
    const path = pick(['a', 'b', 'a/x', 'a/y', 'b/x', 'c/d/e', 'c/d/f', 'c/d', 'c/g']);
    const item: Item = { type: 'F', hash: pick(['1', '2', '3']).repeat(64), size: 1, mtime: 1 };
    if (Math.random() < 0.3) return trees.edit(tree, [[path, undefined]]);
    const inTheWay = [...trees.reader.files(tree)].filter(
      ([each]) => each.startsWith(`${path}/`) || path.startsWith(`${each}/`),
    );
    const cleared = trees.edit(
      tree,
      inTheWay.map(([each]): Edit => [each, undefined]),
    );
    return trees.edit(cleared, [[path, item]]);
  };
  const several = (tree: string): string => Array.from({ length: 5 }).reduce<string>(change, tree);
  for (let round = 0; round < 500; round++) {
    const ground = several('');
    const [tree, given] = [change(change(ground)), several(ground)];
    const own = [...differences(trees.reader, ground, tree)];
    const onto = (side: 'from' | 'to'): string =>
      trees.edit(
        given,
        own.map((each): Edit => [each.path, each[side]]),
      );
    const found = trees.over({ tree, ground }, given);
    assert.deepEqual([found.tree, found.ground].map(filesIn), [onto('to'), onto('from')].map(filesIn));
  }
});

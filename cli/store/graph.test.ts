import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Workspace } from '../testing.ts';
import { change } from './working/change.ts';
import { openStore } from './state/state.ts';

test('each line of versions has a lane, down to the version that it starts from', async () => {
  using workspace = await Workspace.make();
  assert.deepEqual((await workspace.run('render', 'graph')).nodesList, []);
  const save = (text: string): Promise<string> => (workspace.write({ file: text }), workspace.save(text));
  const first = await save('1');
  const second = await save('2');
  await save('3');
  await workspace.run('restore', 'version', first);
  await save('side of 1');
  await workspace.run('restore', 'version', second);
  const head = await save('side of 2');
  await save('side of 2 again').then((hash) => workspace.run('remove', 'version', hash));
  const { graph, nodesList } = await workspace.run('render', 'graph', '--pl', '16', '--gap-x', '14', '--pt', '34');
  const rows = (await workspace.run('list', 'versions')).versionsList;
  assert.deepEqual(
    nodesList.map(({ hash, x }: { hash: string; x: number }, row: number) => [hash === rows[row].hash, x]),
    [
      [true, 1],
      [true, 2],
      [true, 0],
      [true, 0],
      [true, 0],
    ],
  );
  const drawing = Buffer.from(graph, 'base64').toString();
  const white = [...drawing.matchAll(/<circle cx="(\d+)" cy="(\d+)"[^>]*style="stroke:white"/g)];
  assert.deepEqual(
    white.map(([, x, y]) => [x, y]),
    [['30', '34']],
  );
  assert.equal(rows[0].hash, head);
});

test('lanes are used again as soon as they are free', async () => {
  using workspace = await Workspace.make();
  const store = openStore(workspace.root);
  // From the newest: a side line that stands alone, two that start from one version, and one further down.
  const parents = ['95', '8', '75', '65', '51', '42', '31', '21', '1'];
  const hashOf = (name = ''): string => name.repeat(64);
  await change(store, (state) => {
    parents.forEach(([name, parent], row) => {
      const hash = hashOf(name);
      state.versions.put({ hash, parent: hashOf(parent), date: 100 - row, message: '', tree: '' });
    });
    const tips = { main: '9', alone: '8', one: '7', two: '6', three: '4', four: '3' };
    for (const [name, tip] of Object.entries(tips))
      state.references.push({ name, hash: hashOf(tip), experiment: state.active });
    state.head = { hash: hashOf('9'), target: 'main' };
  });
  const { nodesList } = await workspace.run('render', 'graph');
  assert.equal(nodesList.map(({ hash, x }: any) => hash[0] + x).join(' '), '90 81 71 62 50 41 32 21 10');
});

test('a drawing can begin at a version, and takes nothing but colours for colours', async () => {
  using workspace = await Workspace.make();
  const hashes: string[] = [];
  for (const file of ['1', '2', '3']) {
    workspace.write({ file });
    hashes.push(await workspace.save(file));
  }
  const options = ['--from', hashes[1]!, '--max-versions', '1', '--encode', 'svg', '--track-colors', 'red;#00ff00'];
  const { graph, nodesList } = await workspace.run('render', 'graph', ...options);
  assert.deepEqual(
    nodesList.map(({ hash }: any) => hash),
    [hashes[1]],
  );
  assert.match(graph, /^<svg .*stroke="red"/);
  const small = ['--max-w', '20', '--max-h', '90', '--track-specific-colors', 'main;blue', '--encode', 'svg'];
  assert.match((await workspace.run('render', 'graph', ...small)).graph, /^<svg .*viewBox="0 0 20 90".*fill="blue"/);
  for (const option of ['--head-color', '--track-specific-colors'])
    assert.match(await workspace.failure('render', 'graph', option, 'main;"/><script/>'), /isn't a colour/);
});

test('versions below each other have one line, and a dot each but for the current one', async () => {
  using workspace = await Workspace.make();
  const hashes: string[] = [];
  for (const file of ['1', '2', '3', '4', '5']) {
    workspace.write({ file });
    hashes.push(await workspace.save(file));
  }
  await workspace.run('restore', 'version', hashes[2]!);
  const options = ['--pl', '16', '--pt', '34', '--gap-y', '68', '--encode', 'svg'];
  const { graph } = await workspace.run('render', 'graph', ...options);
  assert.deepEqual(
    [...graph.matchAll(/ d="([^"]*)"/g)].map(([, path]) => path),
    ['M16 34V306', 'M16 34V102.01M16 238V306.01'],
  );
  assert.match(graph, /stroke-dasharray="0 68".*<circle cx="16" cy="170"/);
});

import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import { orvikHere, Workspace } from '../testing.ts';
import store from './fixtures/older-store.json' with { type: 'json' };

for (const [what, main] of [
  ['an older program', '"properties":[],"choices":[],"id":"ORVIK_MAIN","name":"Main","target":"main"'],
  ['the very first program', '"properties":{},"id":"ORVIK_MAIN","name":"Main"'],
] as const)
  test(`a store that ${what} made opens with all that it holds`, async () => {
    const root = mkdtempSync(join(tmpdir(), 'orvik-'));
    for (const [path, text] of Object.entries(store)) {
      const place = join(root, '.orvik', path);
      mkdirSync(dirname(place), { recursive: true });
      writeFileSync(place, text.replace(/"properties":\[\],"choices":\[\],"id":"ORVIK_MAIN"[^}]*/, main));
    }
    using workspace = new Workspace(orvikHere({}), root);
    const messages = async (): Promise<string[]> =>
      (await workspace.run('list', 'versions')).versionsList.map(({ message }: any) => message);
    assert.deepEqual(await messages(), ['Second version', 'First version']);
    const { experimentsList } = await workspace.run('list', 'experiments');
    assert.deepEqual(
      experimentsList.map(({ label }: any) => label),
      ['Main', 'Try out'],
    );
    assert.equal((await workspace.run('describe', 'repo')).info.workspace.name, 'Older');

    await workspace.run('restore', 'version', 'HEAD', '--mode=hard');
    const files = { 'a.txt': 'second\n', 'art/hero.txt': 'hero\n', link: '-> a.txt', 'run.sh*': '#!/bin/sh\n' };
    assert.deepEqual(workspace.files(), files);
    assert.deepEqual(await workspace.status(), {});

    // It takes on the form of today with the first change, and loses nothing.
    workspace.write({ 'a.txt': 'third\n' });
    await workspace.save('Third version');
    await workspace.run('use', 'experiment', 'Try out');
    assert.deepEqual(await messages(), ['Tried', 'Second version']);
    assert.deepEqual(workspace.files(), { ...files, 'art/hero.txt': 'tried\n' });
    await workspace.run('use', 'experiment', 'Main');
    assert.deepEqual(await messages(), ['Third version', 'Second version', 'First version']);
  });

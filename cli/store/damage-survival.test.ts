import assert from 'node:assert/strict';
import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { damage, pick, seedChance, survivalTime, Workspace } from '../testing.ts';

/** Harms one file of a store, as bad disks and careless programs do. */
function harm(path: string): void {
  const bytes = readFileSync(path);
  const at = Math.floor(Math.random() * bytes.length);
  pick([
    () => rmSync(path),
    () => damage(path, ''),
    () => damage(path, bytes.subarray(0, at)),
    () => damage(path, 'something else'),
    () => damage(path, bytes.fill(0, at)),
    () => damage(path, bytes.fill((bytes[at] ?? 0) ^ (1 << pick([0, 1, 2, 3, 4, 5, 6])), at, at + 1)),
  ])();
}

test('a damaged store says so in words, and never brings back anything but what was saved', async (context) => {
  const seed = seedChance();
  let what = '';
  let count = 0;
  try {
    for (const end = Date.now() + survivalTime; Date.now() < end; count++) {
      using workspace = await Workspace.make();
      const versions = new Map<string, Record<string, string>>();
      for (const round of ['1', '2', '3']) {
        workspace.write({ a: `a ${round}`, 'd/b': `b ${round}`, 'd/same': 'same', [round]: round });
        versions.set(await workspace.save(round), workspace.files());
      }
      const folder = join(workspace.root, '.orvik');
      const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
      const { parentPath, name } = pick(files);
      const place = parentPath.slice(folder.length + 1);
      what = join(place, name);
      harm(join(folder, what));

      const isLasting = place.startsWith('objects') || what === 'state.json';
      let failures = 0;
      for (const [hash, saved] of [...versions, ...versions]) {
        const before = workspace.files();
        const failure = await workspace.failure('restore', 'version', hash, '--mode=hard');
        if (failure) failures++;
        // A single letter of the state can make a version unknown, or stand on nothing.
        assert.match(failure, /^$|^xq\/0: (.*damaged|This version belongs)|^versions\/0|^invocation\/4/);
        // Each file is as it was saved, or as it was before.
        for (const [path, text] of Object.entries(workspace.files()))
          assert.ok([saved[path], before[path]].includes(text), `${path} holds ${text}`);
        if (!failure) assert.deepEqual(workspace.files(), saved);
      }
      if (!isLasting) assert.equal(failures, 0);
      for (const command of [['status'], ['list', 'versions'], ['describe', 'storage'], ['render', 'graph']])
        assert.doesNotMatch(await workspace.failure(...command), /^internal/);
    }
  } catch (error) {
    context.diagnostic(`ORVIK_SEED=${seed} brings this again, with harm to ${what}`);
    throw error;
  }
  context.diagnostic(`${count} damaged stores`);
});

import assert from 'node:assert/strict';
import { globSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { fillDisk, testOnSmallDisk } from '../testing/small-disk.ts';
import { orvikHere, pick, seedChance, survivalTime, Workspace } from '../testing.ts';
import { savedFiles } from './testing.ts';

await testOnSmallDisk('a full disk costs no version and no file', {
  file: import.meta.filename,
  size: '3m',
  work: fillAndWork,
});

async function fillAndWork(folder: string): Promise<void> {
  console.log(`ORVIK_SEED=${seedChance()}`);
  const workspace = await Workspace.make(orvikHere({}), join(folder, 'workspace'));
  const versions = new Map<string, Record<string, string>>();
  const known = new Set<string>();
  let filler = '';
  let [count, full] = [0, 0];
  const attempt = async (...args: string[]): Promise<boolean> => {
    const failure = await workspace.failure(...args);
    if (/disk/.test(failure)) full++;
    assert.match(failure, /^$|^xq\/0: (The disk is full\.$|There is too little room|Nothing is staged)/);
    return !failure;
  };
  for (const end = Date.now() + survivalTime; Date.now() < end; count++) {
    rmSync(filler, { force: true });
    // With room again everything works.
    if (versions.size) await workspace.run('restore', 'version', pick([...versions.keys()]), '--mode=hard');
    if (versions.size > 6) {
      // Whoever makes room has none yet.
      filler = fillDisk(folder, 0);
      const [first, ...others] = versions.keys();
      const last = others.pop()!;
      await workspace.run('remove', 'version', first!);
      await workspace.run('squash', last);
      for (const hash of [first!, ...others]) versions.delete(hash);
      await workspace.run('prune', 'unreferenced');
      rmSync(filler);
    }
    for (const path of ['a', 'b/c', 'b/d', 'e']) {
      const text = `${Math.random()} `.repeat(pick([1, 100, 5000]));
      known.add(text);
      if (pick([true, false])) workspace.write({ [path]: text });
    }
    filler = fillDisk(folder, pick([0, 4, 8, 16, 40, 100, 200]) * 1024);
    const before = workspace.files();
    if (await attempt('stage', '--', '.')) {
      const { versionsList } = await workspace.run('list', 'versions');
      const isMade = await attempt('create', 'version', '--description', 'x');
      const after = (await workspace.run('list', 'versions')).versionsList;
      assert.equal(after.length, versionsList.length + (isMade ? 1 : 0));
      if (isMade) versions.set(after[0].hash, before);
    }
    assert.deepEqual(workspace.files(), before);
    if (versions.size && !(await attempt('restore', 'version', pick([...versions.keys()]), '--mode=hard')))
      assert.deepEqual(workspace.files(), before, 'it stopped half-way');
    for (const text of Object.values(workspace.files())) assert.ok(known.has(text), 'a file is damaged');
    for (const [hash, files] of versions) assert.deepEqual(savedFiles(workspace, hash), files);
    assert.deepEqual(globSync('.orvik/{objects/**/*.*,temporary/*}', { cwd: workspace.root }), [], 'room is wasted');
  }
  console.log(`${count} rounds, ${full} times the disk was full`);
}

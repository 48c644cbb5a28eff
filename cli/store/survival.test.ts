import assert from 'node:assert/strict';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { Killer, orvik, pick, seedChance, survivalTime, Workspace } from '../testing.ts';
import { savedFiles } from './testing.ts';

test('no version is lost when runs are killed at any moment', async (context) => {
  context.diagnostic(`ORVIK_SEED=${seedChance()}`);
  using workspace = await Workspace.make();
  const killer = new Killer();
  /** What was reported as made and not asked to be removed. */
  const versions = new Map<string, Record<string, string>>();
  let kills = 0;
  const change = (): void => {
    for (let i = 0; i < 5; i++) {
      const path = pick(['a', 'b/c', 'b/d', 'e/f/g', 'h']) + pick([1, 2, 3, 4]);
      workspace.write({ [path]: String(Math.random()).repeat(pick([1, 1, 1, 100, 100, 250_000])) });
    }
  };
  const steps: Record<string, () => Promise<void>> = {
    async save() {
      change();
      await killer.run(workspace, ['stage', '.']);
      await workspace.run('stage', '--', '.');
      const files = workspace.files();
      const made = await killer.run(workspace, ['create', 'version', '--description', 'x', '--allow-empty-stage']);
      if (made) versions.set(made.version.hash, files);
    },
    async restore() {
      if (versions.size) await killer.run(workspace, ['restore', 'version', pick([...versions.keys()]), '--mode=hard']);
    },
    async remove() {
      if (versions.size < 5) return;
      const hash = pick([...versions.keys()]);
      versions.delete(hash);
      await killer.run(workspace, ['remove', 'version', hash]);
    },
    async squash() {
      if (versions.size < 8) return;
      const hash = pick([...versions.keys()]);
      for (const each of versions.keys()) if (each !== hash) versions.delete(each);
      await killer.run(workspace, ['squash', hash, '--mode', 'hard']);
    },
    async prune() {
      await killer.run(workspace, ['prune', 'unreferenced', '--mode', 'force']);
    },
  };
  for (const end = Date.now() + survivalTime; Date.now() < end; kills++) {
    const step = pick(['save', 'save', 'save', 'save', 'restore', 'restore', 'remove', 'prune', 'squash']);
    await steps[step]!();
    for (const [hash, files] of versions) assert.deepEqual(savedFiles(workspace, hash), files);
  }
  for (const [hash, files] of versions) {
    await workspace.run('restore', 'version', hash, '--mode=hard');
    assert.deepEqual(workspace.files(), files);
  }
  context.diagnostic(`${kills} killed or nearly so, ${versions.size} versions whole at the end`);
});

test('a restore or switch is finished by the run that is asked to end, or by the next one', async (context) => {
  context.diagnostic(`ORVIK_SEED=${seedChance()}`);
  using workspace = await Workspace.make(orvik);
  const paths = Array.from({ length: 500 }, (_, i) => `${i % 7}/${i}`);
  const fill = (text: string): void => workspace.write(Object.fromEntries(paths.map((path) => [path, text])));
  fill('first');
  const first = await workspace.save('first');
  fill('second');
  const second = await workspace.save('second');
  await workspace.run('create', 'experiment', 'test');
  fill('experiment');
  await workspace.save('in the experiment');
  const contents = (): string[] => [...new Set(Object.values(workspace.files()))];
  const killer = new Killer();
  let halves = 0;
  for (const end = Date.now() + survivalTime; Date.now() < end;) {
    const signal = pick(['SIGKILL', 'SIGTERM'] as const);
    await workspace.run('use', 'experiment');
    const step = pick([
      ['restore', 'version', pick([first, second])],
      ['use', 'experiment', 'test'],
    ]);
    const folder = join(workspace.root, '0');
    const { mtimeMs } = statSync(folder);
    await killer.run(workspace, [...step, '--mode=safe'], { signal, isTime: () => statSync(folder).mtimeMs > mtimeMs });
    const isHalf = contents().length > 1;
    assert.ok(!isHalf || signal === 'SIGKILL', 'a run has ended before its work');
    if (isHalf) halves++;
    assert.deepEqual(await workspace.status(), {});
    assert.equal(contents().length, 1);
    assert.equal(Object.keys(workspace.files()).length, paths.length);
  }
  context.diagnostic(`${halves} stopped half-way`);
});

test('eight processes at once lose nothing', async () => {
  using workspace = await Workspace.make(orvik);
  const made = await Promise.all(
    Array.from({ length: 8 }, async (_, i) => {
      const hashes: string[] = [];
      for (const text of ['1', '2']) {
        workspace.write({ [`file ${i}`]: text });
        await workspace.run('stage', '--', `file ${i}`);
        const args = ['--description', `${i}`, '--allow-empty-stage'];
        hashes.push((await workspace.run('create', 'version', ...args)).version.hash);
        if (i % 4 === 0) await workspace.run('prune', 'unreferenced');
      }
      return hashes;
    }),
  );
  const { versionsList } = await workspace.run('list', 'versions');
  assert.deepEqual(versionsList.map(({ hash }: any) => hash).sort(), made.flat().sort());
  versionsList.forEach(({ parent }: any, i: number) => assert.equal(parent, versionsList[i + 1]?.hash ?? ''));
  assert.deepEqual(savedFiles(workspace, versionsList[0].hash), workspace.files());
});

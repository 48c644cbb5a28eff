import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { test } from 'node:test';
import { bundle, programs, root } from './bundle.ts';

test('what a command has compiled serves its next run, unless it is damaged or from another build', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvik-'));
  const kept = join(folder, 'cache/compiled');
  const { files } = await bundle(programs.cli, { toRoot: `${relative(folder, root)}/`, packages: [] });
  for (const { name, contents } of files) writeFileSync(join(folder, name), contents);

  /** Returns which files of the cache are new. */
  const run = (): string[] => {
    const before = new Map(readdirSync(kept).map((name) => [name, statSync(join(kept, name)).ino]));
    const { stdout, stderr } = spawnSync(
      process.execPath,
      [join(folder, 'main.cjs'), 'describe', 'repo', '--workdir', '/nowhere'],
      { encoding: 'utf8', env: { NODE_COMPILE_CACHE: join(folder, 'cache') } },
    );
    assert.deepEqual([stdout, stderr], ['There is no workspace at /nowhere.\n', '']);
    return readdirSync(kept).filter((name) => statSync(join(kept, name)).ino !== before.get(name));
  };
  try {
    mkdirSync(kept, { recursive: true });
    const all = ['main-start', 'workspace', 'workspace-main-shared'];
    const settle = (what: string): void => {
      for (let i = 0; i < 8; i++) assert.deepEqual(run(), all, what);
      assert.deepEqual(run(), [], what);
    };
    settle('the first runs');
    const damages: Record<string, (bytes: Buffer) => Buffer> = {
      'one byte': (bytes) => bytes.fill(bytes[5000]! ^ 1, 5000, 5001),
      'cut short': (bytes) => bytes.subarray(0, 3000),
      'another build': (bytes) => bytes.fill('0', bytes.length - 65, bytes.length - 1),
      nothing: () => Buffer.of(),
    };
    for (const [what, damage] of Object.entries(damages)) {
      for (const name of all) writeFileSync(join(kept, name), damage(readFileSync(join(kept, name))));
      settle(what);
    }
  } finally {
    rmSync(folder, { recursive: true });
  }
});

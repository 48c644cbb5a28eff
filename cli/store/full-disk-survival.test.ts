import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { globSync, mkdtempSync, rmSync, statfsSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { orvikHere, pick, seedChance, survivalTime, Workspace } from '../testing.ts';
import { savedFiles } from './testing.ts';

// Starts itself again in a mount namespace, with a small disk of its own.
const disk = process.env['ORVIK_SMALL_DISK'];

function startOnSmallDisk(folder: string): { status: number | null; output: string } {
  const mount = 'mount -t tmpfs -o size=3m,mode=777 tmpfs "$ORVIK_SMALL_DISK" && exec "$0" "$1"';
  const env = { ...process.env, ORVIK_SMALL_DISK: folder, NODE_TEST_CONTEXT: '' };
  const args = ['--user', '--map-root-user', '--mount', 'sh', '-c', mount, process.execPath, import.meta.filename];
  const { status, stdout, stderr } = spawnSync('unshare', args, { env, encoding: 'utf8' });
  return { status, output: `${stdout}${stderr}` };
}

const canMount = (): boolean =>
  spawnSync('unshare', ['--user', '--map-root-user', '--mount', 'mount', '-t', 'tmpfs', 'tmpfs', tmpdir()]).status ===
  0;

if (!disk)
  test(
    'a full disk costs no version and no file',
    { skip: !canMount() && 'no disk can be mounted here' },
    (context) => {
      const folder = mkdtempSync(join(tmpdir(), 'orvik-disk-'));
      const { status, output } = startOnSmallDisk(folder);
      rmSync(folder, { recursive: true });
      assert.equal(status, 0, output);
      context.diagnostic(output.trim());
    },
  );
else await fillAndWork(disk);

async function fillAndWork(folder: string): Promise<void> {
  console.log(`ORVIK_SEED=${seedChance()}`);
  const workspace = await Workspace.make(orvikHere({}), join(folder, 'workspace'));
  const versions = new Map<string, Record<string, string>>();
  const known = new Set<string>();
  const filler = join(folder, 'filler');
  let [count, full] = [0, 0];
  const attempt = async (...args: string[]): Promise<boolean> => {
    const failure = await workspace.failure(...args);
    if (failure.includes('The disk is full')) full++;
    assert.match(failure, /^$|^xq\/0: (The disk is full|Nothing is staged)/);
    return !failure;
  };
  for (const end = Date.now() + survivalTime; Date.now() < end; count++) {
    rmSync(filler, { force: true });
    // With room again everything works.
    if (versions.size) await workspace.run('restore', 'version', pick([...versions.keys()]), '--mode=hard');
    if (versions.size > 6) {
      for (const hash of [...versions.keys()].slice(0, 4)) {
        await workspace.run('remove', 'version', hash);
        versions.delete(hash);
      }
      await workspace.run('prune', 'unreferenced');
    }
    for (const path of ['a', 'b/c', 'b/d', 'e']) {
      const text = `${Math.random()} `.repeat(pick([1, 100, 5000]));
      known.add(text);
      if (pick([true, false])) workspace.write({ [path]: text });
    }
    const { bavail, bsize } = statfsSync(folder);
    writeFileSync(filler, Buffer.alloc(Math.max(0, bavail * bsize - pick([0, 4, 8, 16, 40, 100, 200]) * 1024)));
    const before = workspace.files();
    if (await attempt('stage', '--', '.')) {
      const { versionsList } = await workspace.run('list', 'versions');
      const isMade = await attempt('create', 'version', '--description', 'x');
      const after = (await workspace.run('list', 'versions')).versionsList;
      assert.equal(after.length, versionsList.length + (isMade ? 1 : 0));
      if (isMade) versions.set(after[0].hash, before);
    }
    assert.deepEqual(workspace.files(), before);
    if (versions.size) await attempt('restore', 'version', pick([...versions.keys()]), '--mode=hard');
    for (const text of Object.values(workspace.files())) assert.ok(known.has(text), 'a file is damaged');
    for (const [hash, files] of versions) assert.deepEqual(savedFiles(workspace, hash), files);
    assert.deepEqual(globSync('.orvik/{objects/**/*.*,temporary/*}', { cwd: workspace.root }), [], 'room is wasted');
  }
  console.log(`${count} rounds, ${full} times the disk was full`);
}

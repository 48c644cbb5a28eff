import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, statfsSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';

const canMount = (): boolean =>
  spawnSync('unshare', ['--user', '--map-root-user', '--mount', 'mount', '-t', 'tmpfs', 'tmpfs', tmpdir()]).status ===
  0;

/** A test with a small disk of its own: starts its file again in a mount namespace, where `work` finds the disk. */
export async function testOnSmallDisk(
  title: string,
  { file, size, work }: { file: string; size: string; work(disk: string): Promise<void> },
): Promise<void> {
  const disk = process.env['ORVIK_SMALL_DISK'];
  if (disk) return work(disk);
  await test(title, { skip: !canMount() && 'no disk can be mounted here' }, (context) => {
    const folder = mkdtempSync(join(tmpdir(), 'orvik-disk-'));
    const mount = `mount -t tmpfs -o size=${size},mode=777 tmpfs "$ORVIK_SMALL_DISK" && exec "$0" "$1"`;
    const env = { ...process.env, ORVIK_SMALL_DISK: folder, TMPDIR: folder, NODE_TEST_CONTEXT: '' };
    const args = ['--user', '--map-root-user', '--mount', 'sh', '-c', mount, process.execPath, file];
    const { status, stdout, stderr } = spawnSync('unshare', args, { env, encoding: 'utf8' });
    rmSync(folder, { recursive: true });
    assert.equal(status, 0, `${stdout}${stderr}`);
    context.diagnostic(`${stdout}${stderr}`.trim());
  });
}

/** Fills a disk but for some bytes. */
export function fillDisk(disk: string, left: number): string {
  const filler = join(disk, 'filler');
  const { bavail, bsize } = statfsSync(disk);
  writeFileSync(filler, Buffer.alloc(Math.max(0, bavail * bsize - left)));
  return filler;
}

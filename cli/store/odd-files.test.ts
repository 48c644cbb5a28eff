import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  closeSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
  unlinkSync,
  utimesSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';
import { describe, test } from 'node:test';
import { Workspace } from '../testing.ts';

const skip = process.platform !== 'linux' && 'other systems have no such files';

describe('files out of the ordinary', { concurrency: 8, skip }, () => {
  test('names and links that are no text come back byte for byte', async () => {
    using workspace = await Workspace.make();
    const names = [
      'caf\xe9',
      '\xff\xfe',
      'half \xc3',
      '\xef\x9e\x80',
      'back\\slash',
      '..\\up',
      '\xef\xbf\xbd',
      'plain',
    ];
    const at = (...path: string[]): Buffer => Buffer.from([workspace.root, 'm\xfcll', ...path].join('/'), 'latin1');
    const found = (): string[][] =>
      readdirSync(at(), 'buffer')
        .map((name) => name.toString('latin1'))
        .sort()
        .map((name) => [name, name === 'link' ? readlinkSync(at(name), 'latin1') : readFileSync(at(name), 'latin1')]);
    mkdirSync(at());
    for (const name of names) writeFileSync(at(name), name, 'latin1');
    symlinkSync(Buffer.from('caf\xe9', 'latin1'), at('link'));
    const before = found();
    assert.equal(before.length, names.length + 1);

    const first = await workspace.save('first');
    assert.deepEqual(await workspace.status(), {});
    writeFileSync(at('caf\xe9'), 'changed');
    unlinkSync(at('back\\slash'));
    unlinkSync(at('link'));
    assert.equal(Object.keys(await workspace.status()).length, 3);
    await workspace.save('second');
    await workspace.run('restore', 'version', first);
    assert.deepEqual(found(), before);
    assert.deepEqual(await workspace.status(), {});
  });

  test('modes come back, and nobody else can read what is stored', async () => {
    using workspace = await Workspace.make();
    const modes = { secret: 0o600, shared: 0o664, script: 0o755, own: 0o700, fixed: 0o444 };
    const found = (): Record<string, number> =>
      Object.fromEntries(Object.keys(modes).map((name) => [name, statSync(join(workspace.root, name)).mode & 0o777]));
    for (const [name, mode] of Object.entries(modes)) {
      workspace.write({ [name]: name });
      chmodSync(join(workspace.root, name), mode);
    }
    const first = await workspace.save('first');
    workspace.remove(...Object.keys(modes));
    await workspace.save('second');
    await workspace.run('restore', 'version', first);
    assert.deepEqual(found(), modes);

    // Permissions that were removed since aren't restored.
    chmodSync(join(workspace.root, 'shared'), 0o600);
    workspace.write({ shared: 'changed' });
    await workspace.run('restore', 'version', first, '--mode=hard');
    assert.deepEqual(found(), { ...modes, shared: 0o600 });

    assert.equal(statSync(join(workspace.root, '.orvik')).mode & 0o777, 0o700);
    const contents = readdirSync(join(workspace.root, '.orvik/objects'), { recursive: true, withFileTypes: true });
    const files = contents.filter((entry) => entry.isFile()).map(({ parentPath, name }) => join(parentPath, name));
    assert.deepEqual([...new Set(files.map((path) => statSync(path).mode & 0o777))], [0o400]);
  });

  test('making a file executable is a change', async () => {
    using workspace = await Workspace.make();
    workspace.write({ script: '#!/bin/sh' });
    const first = await workspace.save('first');
    chmodSync(join(workspace.root, 'script'), 0o755);
    assert.deepEqual(await workspace.status(), { script: 32 });
    const second = await workspace.save('second');
    assert.deepEqual(await workspace.status(), {});
    await workspace.run('restore', 'version', first);
    assert.deepEqual(workspace.files(), { script: '#!/bin/sh' });
    await workspace.run('restore', 'version', second);
    assert.deepEqual(workspace.files(), { 'script*': '#!/bin/sh' });
  });

  // Few disks take such dates. That of the memory does.
  const isWithoutDisk = !existsSync('/dev/shm') && 'there is no such disk';
  test('files with dates that no calendar has are kept like any other', { skip: isWithoutDisk }, async () => {
    using workspace = await Workspace.make(undefined, mkdtempSync('/dev/shm/orvik-'));
    const dates = { far: 1e13, farther: 9.2e18, before: -9.2e18 };
    const write = (content: string): void => {
      for (const [path, date] of Object.entries(dates)) {
        workspace.write({ [path]: content });
        utimesSync(join(workspace.root, path), date, date);
      }
    };
    write('one');
    const first = await workspace.save('first');
    assert.deepEqual(await workspace.status(), {});
    write('two');
    assert.deepEqual(await workspace.status(), { far: 256, farther: 256, before: 256 });
    await workspace.save('second');
    await workspace.run('restore', 'version', first);
    assert.deepEqual(workspace.files(), { far: 'one', farther: 'one', before: 'one' });
  });

  test('what a file leaves empty takes no room', async () => {
    using workspace = await Workspace.make();
    const path = join(workspace.root, 'disk.img');
    const file = openSync(path, 'w');
    for (const megabyte of [0, 100, 200]) writeSync(file, `at ${megabyte}`, megabyte * 2 ** 20);
    closeSync(file);
    const content = readFileSync(path);
    const first = await workspace.save('first');
    const room = (of: string): number =>
      Number(execFileSync('du', ['-sm', join(workspace.root, of)], { encoding: 'utf8' }).split('\t')[0]);
    assert.ok(room('.orvik') < 30, `the store takes ${room('.orvik')} MB`);
    rmSync(path);
    await workspace.run('restore', 'version', first);
    assert.ok(readFileSync(path).equals(content));
    assert.ok(room('disk.img') < 30);
  });

  for (const [what, lay] of Object.entries({
    'a pipe': (path: string) => execFileSync('mkfifo', [path]),
    'a link to itself': (path: string) => symlinkSync('.xqignore', path),
    'a folder': (path: string) => mkdirSync(path),
  }))
    test(`${what} in place of the ignore file ignores nothing`, async () => {
      using workspace = await Workspace.make();
      workspace.write({ file: '1' });
      lay(join(workspace.root, '.xqignore'));
      assert.equal((await workspace.status())['file'], 8);
    });
});

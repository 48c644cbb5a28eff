import assert from 'node:assert/strict';
import { lstatSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { tempFolder } from '../../../test/temp-folder.ts';
import { mayChangeUnseen } from './stamps.ts';

for (const ahead of [-3_600_000, 0, 3_600_000])
  test(`a file that was just saved may change again with the same times, by a clock that is ${ahead} ms ahead`, (t) => {
    const { now } = Date;
    t.mock.method(Date, 'now', () => now() + ahead);
    const folder = tempFolder(t);
    const path = join(folder, 'file');
    writeFileSync(path, '');
    assert.ok(mayChangeUnseen(lstatSync(path), folder));
    const old = Object.assign(lstatSync(path), { ctimeMs: now() - 10_000 });
    assert.ok(!mayChangeUnseen(old, folder));
  });

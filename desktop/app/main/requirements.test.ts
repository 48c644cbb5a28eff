import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { test } from 'node:test';

test('where no settings can be kept, the program says so and ends', { skip: process.platform === 'win32' }, () => {
  const env = { ...process.env, HOME: '/dev/null', XDG_CONFIG_HOME: '', NODE_ENV: 'test' };
  const start = join(import.meta.dirname, '../../start');
  const { status, stderr } = spawnSync(start, { env, encoding: 'utf8' });
  assert.match(stderr, /^Ravelint Orvik can't keep its settings in \/dev\/null\/.*then try again\.$/m);
  assert.equal(status, 2);
});

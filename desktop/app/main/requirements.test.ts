import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { test } from 'node:test';
import { findTroubleAt } from './requirements.ts';

test('where no settings can be kept, the program says so and ends', { skip: process.platform === 'win32' }, () => {
  const env = { ...process.env, HOME: '/dev/null', XDG_CONFIG_HOME: '', NODE_ENV: 'test' };
  const start = join(import.meta.dirname, '../../start');
  const { status, stderr } = spawnSync(start, { env, encoding: 'utf8' });
  assert.match(stderr, /^Ravelint Orvik can't keep its settings in \/dev\/null\/.*then try again\.$/m);
  assert.equal(status, 2);
});

test('pages come from the development server alone, not from whoever else has its port', async (t) => {
  let page = '<title>Another project</title>';
  const server = createServer((_, response) => response.end(page)).listen(0, '127.0.0.1');
  await once(server, 'listening');
  t.after(() => server.close().closeAllConnections());
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  assert.match(await findTroubleAt(address), /^Another program answers/);
  page = '<body><orvik-root></orvik-root></body>';
  assert.equal(await findTroubleAt(address), '');
  assert.match(await findTroubleAt('http://127.0.0.1:1/'), /^Nothing answers/);
});

import assert from 'node:assert/strict';
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { test } from 'node:test';
import { checkUpdateFile, fetchUpdateInfo } from '../../desktop/app/main/update-feed.ts';
import { manifest } from '../../desktop/app/shared/manifest.ts';
import { tempFolder } from '../../test/temp-folder.ts';
import { describeRelease } from './updates.ts';

test('a program finds the release for its own system', async (t) => {
  const folder = tempFolder(t);
  const packages = { linux: 'orvik.tar.gz', win32: 'orvik.zip' };
  for (const [platform, name] of Object.entries(packages)) {
    writeFileSync(join(folder, name), `for ${platform}`);
    describeRelease(folder, platform as NodeJS.Platform, [name]);
  }
  const feed = createServer(({ url }, response) => response.end(readFileSync(join(folder, url!))));
  await once(feed.listen(0, '127.0.0.1'), 'listening');
  t.after(() => feed.close().closeAllConnections());
  const address = `http://127.0.0.1:${(feed.address() as AddressInfo).port}/`;
  const here = Object.getOwnPropertyDescriptor(process, 'platform')!;
  t.after(() => Object.defineProperty(process, 'platform', here));
  for (const [platform, name] of Object.entries(packages)) {
    Object.defineProperty(process, 'platform', { ...here, value: platform });
    const { version, files } = await fetchUpdateInfo(address);
    assert.deepEqual([version, files.map(({ url }) => url)], [manifest.version, [address + name]]);
    await checkUpdateFile(files[0]!, join(folder, name));
  }
});

import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { pathToFileURL } from 'node:url';
import { allowsFrame, isAllowedAddress } from './request-filter.ts';
import { tempFolder } from './testing/temp-folder.ts';

test('windows load from this machine and from the services of the build only', () => {
  const allowed = (address: string): boolean => isAllowedAddress(address, ['crash.example.com', 'ai.example.com']);
  for (const address of [
    'file:///a/b.png',
    'http://127.0.0.1:8080/thumb',
    'http://localhost:4200/',
    'ws://localhost:4200/',
    'https://crash.example.com/other',
  ])
    assert.equal(allowed(address), true, address);
  for (const address of [
    'https://localhost/',
    'ws://evil.com/',
    'http://localhost.evil.com/',
    'http://localhost@evil.com/',
    'https://evil.com/?crash.example.com',
    'https://evil-crash.example.com/',
    'https://example.com/',
    'nonsense',
  ])
    assert.equal(allowed(address), false, address);
});

test('a frame shows a PDF, never a page that lies on the disk', async (t) => {
  const folder = tempFolder(t);
  const files = { 'a.pdf': '%PDF-1.7', stored: '%PDF-1.7', 'b.html': '%PDF-1.7', page: '<script>', 'c.svg': '<svg>' };
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  const shown = [...Object.keys(files), 'missing', ''].map((name) =>
    allowsFrame(pathToFileURL(join(folder, name)).href),
  );
  assert.deepEqual(await Promise.all(shown), [true, true, false, false, false, false, false]);
  assert.equal(await allowsFrame('http://127.0.0.1/a.pdf'), false);
});

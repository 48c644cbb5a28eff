import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isAllowedAddress } from './request-filter.ts';

test('windows load from this machine and from the services of the build only', () => {
  const allowed = (address: string): boolean =>
    isAllowedAddress(
      address,
      ['C:\\art', '\\\\Forge\\art', '//nas.local/a b'],
      ['crash.example.com', 'ai.example.com'],
    );
  for (const address of [
    'file:///a/b.png',
    'file://localhost/a/b.png',
    'file://forge/other/b.png',
    'file://nas.local/a%20b/c.png',
    'http://127.0.0.1:8080/thumb',
    'http://localhost:4200/',
    'ws://localhost:4200/',
    'https://crash.example.com/other',
  ])
    assert.equal(allowed(address), true, address);
  for (const address of [
    'https://localhost/',
    'file://evil/art/b.png',
    'file:\\\\evil\\art',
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

import assert from 'node:assert/strict';
import { test } from 'node:test';
import { VersionList, type Version } from './version-list.ts';

const hashOf = (i: number): string => `${i}`.padStart(64, '0');
const version = (i: number, message = `Version ${i}`): Version => ({
  hash: hashOf(i),
  parent: i ? hashOf(i - 1) : '',
  date: i,
  message,
  tree: '',
});
const bytesOf = (list: VersionList): Buffer => Buffer.concat(list.toParts().map((part) => Buffer.from(part)));
const damaged = (): never => assert.fail('nothing is damaged');

for (const asked of [1, 30])
  test(`a list keeps its order and every change after ${asked} of 30 have been looked at`, () => {
    const versions = Array.from({ length: 30 }, (_, i) => version(i));
    const list = new VersionList(bytesOf(VersionList.of(versions)), damaged);
    for (let i = 0; i < asked; i++) assert.deepEqual(list.get(hashOf(i)), versions[i]);
    // Texts that look like a row, like the end of one, and like a place in a replacement.
    const message = `["${hashOf(20)}","",\n$& $\``;
    list.get(hashOf(0))!.message = message;
    list.put(version(12, 'another'));
    list.put(version(30));
    const expected = [version(0, message), ...versions.slice(1), version(30)].with(12, version(12, 'another'));
    assert.deepEqual([...new VersionList(bytesOf(list), damaged)], expected);
    for (const unknown of [hashOf(31), `${hashOf(3)}","${hashOf(2)}`]) assert.equal(list.get(unknown), undefined);
    assert.deepEqual([...list], expected);
  });

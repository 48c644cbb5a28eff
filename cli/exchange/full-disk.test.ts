import assert from 'node:assert/strict';
import { rmSync } from 'node:fs';
import { fillDisk, testOnSmallDisk } from '../testing/small-disk.ts';
import { Team } from '../testing.ts';

await testOnSmallDisk('a disk that gets full leaves no moved file at neither place', {
  file: import.meta.filename,
  size: '40m',
  async work(disk) {
    const [film, trees, sea] = ['film', 'tree', 'sea!'].map((text) => text.repeat(2 ** 18)) as [string, string, string];
    using team = await Team.make({ 'cars/1': 'cars', brook: 'wet!', film, sea, trees });
    const { ann } = team;
    await ann.run('sync', 'changelist', '--rebase');
    ann.remove('cars', 'film', 'trees');
    // A folder has made way for a file, and two files have changed places.
    ann.write({ 'parked/1': 'cars', cars: trees, brook: sea, sea: 'wet!' });
    await ann.run('reconcile', 'included');
    const filler = fillDisk(disk, 2 ** 18);
    assert.match(await ann.failure('revert', '...'), /The disk is full/);
    rmSync(filler);
    const found = Object.entries(ann.files()).map(([path, text]) => [path, text.slice(0, 4)]);
    assert.deepEqual(Object.fromEntries(found), { 'cars/1': 'cars', brook: 'wet!', sea: 'sea!', trees: 'tree' });
  },
});

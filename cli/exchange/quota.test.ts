import assert from 'node:assert/strict';
import fs, { renameSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { Team } from '../testing.ts';
import { fillDisk, testOnSmallDisk } from '../testing/small-disk.ts';

await testOnSmallDisk('a revert of moved files fits into a quota, of which the disk does not tell', {
  file: import.meta.filename,
  size: '60m',
  async work(disk) {
    const films = Object.fromEntries(['one', 'two'].map((name) => [`art/${name}`, name.repeat(2 ** 21)]));
    using team = await Team.makeSynced(films);
    const { ann } = team;
    renameSync(join(ann.root, 'art'), join(ann.root, 'films'));
    await ann.run('reconcile', 'included');
    fillDisk(disk, 2 ** 22);
    const { statfsSync } = fs;
    fs.statfsSync = ((path: string) => Object.assign(statfsSync(path), { bavail: 2 ** 40 })) as typeof statfsSync;
    syncBuiltinESMExports();
    await ann.run('revert', '...');
    assert.deepEqual(ann.files(), films);
  },
});

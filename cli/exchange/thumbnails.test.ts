import { isBlurhashValid } from 'blurhash';
import assert from 'node:assert/strict';
import { existsSync, readFileSync, readdirSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { Team } from '../testing.ts';

const picture = (background: string): Promise<Buffer> =>
  sharp({ create: { width: 600, height: 300, channels: 3, background } })
    .png()
    .toBuffer();

test('files of the server get small pictures, which are drawn again for a new revision alone', async () => {
  using team = await Team.make({ 'art/hero.png': await picture('red'), 'notes.md': 'text' });
  const { ann, bob } = team;
  const files = ['art/hero.png', 'notes.md', 'missing.png'].map((name) => join(ann.root, name));
  const sync = (...args: string[]): Promise<any> => ann.run('sync', 'thumb', ...args);
  const folder = join(ann.root, '.orvik/thumbnail');

  const first = await sync(...files, '--attr', 'blur');
  assert.deepEqual(
    first.skippedList.map(({ path, reason }: any) => [path, reason]),
    [
      [files[2], 1],
      ['notes.md', 0],
    ],
  );
  const hero = {
    depotfile: '//depot/main/art/hero.png',
    fileabspath: files[0],
    filerelpath: 'art/hero.png',
    rev: '1',
    thumb: true,
    blur: true,
    thumbext: '.jpg',
  };
  assert.deepEqual([first.cachedir, first.thumbnailsList], [folder, [{ ...hero, cached: false }]]);
  assert.deepEqual(readdirSync(join(folder, 'art')).sort(), ['hero.png.blur', 'hero.png.jpg']);
  assert(isBlurhashValid(readFileSync(join(folder, 'art/hero.png.blur'), 'utf8')).result);
  const shown = async (): Promise<number> =>
    (await sharp(join(folder, 'art/hero.png.jpg')).raw().toBuffer()).readUInt8(2);
  assert((await shown()) < 50);

  assert.equal((await sync(files[0]!, '--attr', 'thumb')).thumbnailsList[0].cached, true);
  await bob.run('sync', 'changelist', '--rebase');
  await bob.run('checkout', 'art/hero.png');
  bob.write({ 'art/hero.png': await picture('blue') });
  await bob.run('submit', 'cl', '--description', 'Blue');
  assert.deepEqual((await sync(files[0]!)).thumbnailsList, [{ ...hero, rev: '2', cached: false }]);
  assert((await shown()) > 200);
  assert.equal((await sync('art', '--rev', '1')).thumbnailsList[0].rev, '1');
  assert(!existsSync(join(ann.root, 'art/hero.png')));
  assert.match(await ann.failure('sync', 'thumb', 'notes.md', '--attr', 'huge'), /huge/);

  await bob.run('checkout', 'art/hero.png');
  bob.write({ 'art/hero.png': 'no picture' });
  await bob.run('submit', 'cl', '--description', 'Damaged');
  assert.deepEqual((await sync(files[0]!)).thumbnailsList, []);
  assert.deepEqual(readdirSync(join(folder, 'art')), [], 'the picture of an older revision goes');

  // Whoever made the folder may have put a link there that leads elsewhere.
  rmSync(join(folder, 'art'), { recursive: true });
  symlinkSync(bob.root, join(folder, 'art'));
  assert.deepEqual((await sync(files[0]!)).thumbnailsList, []);
  assert(!existsSync(join(bob.root, 'hero.png.blur')));
});

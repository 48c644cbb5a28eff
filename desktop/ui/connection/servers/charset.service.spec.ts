import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { TestBed } from '@angular/core/testing';
import { ProfilePathService } from '../../core/index.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { CharsetService } from './charset.service.ts';

let file: string;
/** Two windows of the program. */
let one: CharsetService;
let other: CharsetService;

beforeEach(() => {
  installNodeHost();
  const profile = TestBed.inject(ProfilePathService).getProfilePath();
  mkdirSync(profile, { recursive: true });
  file = join(profile, 'xqcharsets.json');
  [one, other] = TestBed.runInInjectionContext(() => [new CharsetService(), new CharsetService()]);
});

const stored = () => JSON.parse(readFileSync(file, 'utf8')) as unknown;

it('keeps the choices of every window, and tells an empty one from none', async () => {
  writeFileSync(file, JSON.stringify([{ xqport: 'a', xqcharset: '' }, 7]));
  await Promise.all([one.init(), other.init()]);
  expect([one.getCharset('a'), one.getCharset('b')]).toEqual(['', null]);

  await one.setCharsetAndWrite('b', 'utf8');
  other.setCharset('c', 'winansi');
  await other.setCharsetAndWrite('a', 'shiftjis');
  const [a, b, c] = [
    { xqport: 'a', xqcharset: 'shiftjis' },
    { xqport: 'b', xqcharset: 'utf8' },
    { xqport: 'c', xqcharset: 'winansi' },
  ];
  expect(stored()).toEqual([a, b, c]);
  await one.removeCharset('b');
  expect([stored(), one.getCharset('b')]).toEqual([[a, c], null]);

  // What a window has only heard of doesn't undo what was chosen in another since.
  one.setCharset('d', '');
  await other.setCharsetAndWrite('d', 'utf8');
  await one.removeCharset('c');
  expect([stored(), one.getCharset('d')]).toEqual([[a, { xqport: 'd', xqcharset: 'utf8' }], 'utf8']);
});

it('writes nothing when there is nothing to remove, and puts a damaged file aside', async () => {
  await one.init();
  await one.removeCharset('a');
  expect(existsSync(file)).toBe(false);
  writeFileSync(file, '{}');
  await other.init();
  expect(readFileSync(file, 'utf8')).toBe('{}');
  await other.setCharsetAndWrite('a', 'utf8');
  expect([readFileSync(`${file}.damaged`, 'utf8'), stored()]).toEqual(['{}', [{ xqport: 'a', xqcharset: 'utf8' }]]);
});

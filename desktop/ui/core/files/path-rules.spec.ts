import path from 'node:path';
import { type PathRules, posixRules, windowsRules } from './path-rules.ts';

// Node's own rules are the measure.
const families: [string, PathRules, path.PlatformPath, string][] = [
  ['POSIX', posixRules, path.posix, '/work/art'],
  ['Windows', windowsRules, path.win32, 'C:\\work\\art'],
];

/** Every text of up to four of these pieces. */
function texts(): string[] {
  const pieces = ['', 'a', 'B.Png', '.', '..', '/', '\\', 'C:', '.rc', 'x.'];
  let found = [''];
  for (let round = 0; round < 4; round++)
    found = [...new Set(found.flatMap((text) => pieces.map((piece) => text + piece)))];
  // On Windows a colon has no place in a name, and "\\\\.\\" begins the name of a device.
  return found.filter((text) => !/.C:|^[/\\]{2}\.([/\\]|$)/.test(text));
}

it.each(families)('%s paths come out as the system makes them', (_, mine, theirs, cwd) => {
  const wrong: unknown[] = [];
  const same = (what: string, result: unknown, expected: unknown) => {
    if (JSON.stringify(result) !== JSON.stringify(expected)) wrong.push([what, result, expected]);
  };
  for (const text of texts()) {
    same(`normalize ${text}`, mine.normalize(text), theirs.normalize(text));
    same(`dirname ${text}`, mine.normalize(mine.dirname(text)), theirs.normalize(theirs.dirname(text)));
    same(`basename ${text}`, mine.basename(text), theirs.basename(text));
    same(`extname ${text}`, mine.extname(text), theirs.extname(text));
    same(`join ${text}, a`, mine.join(text, 'a'), theirs.join(text, 'a'));
    if (!text.startsWith('C:')) same(`join a, ${text}`, mine.join('a', text), theirs.join('a', text));
    same(`resolve ${text}`, mine.resolve(cwd, text), theirs.resolve(cwd, text));
    const from = theirs.resolve(cwd, 'a/b');
    const to = theirs.resolve(cwd, text);
    same(`relative ${text}`, mine.relative(cwd, from, to), theirs.relative(from, to));
  }
  expect(wrong.slice(0, 20)).toEqual([]);
});

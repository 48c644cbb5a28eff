// Bundles the host and the back end. Each start compares the mtimes of all sources, and runs from source if one has
// changed.
import { createHash } from 'node:crypto';
import {
  existsSync,
  globSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { ensureOwn, root } from '../setup.mjs';
import { bundle, programs, type Program } from './bundle.ts';
import { compileNative } from './compile.ts';

/** A change of these also makes a bundle outdated. */
const builders = globSync('scripts/builders/*.ts', { cwd: root });

type Stamp = [path: string, time: number | undefined];

const timeOf = (path: string): number | undefined => statSync(join(root, path), { throwIfNoEntry: false })?.mtimeMs;

function isFresh(folder: string): boolean {
  const stamps = join(folder, 'stamps.json');
  if (!existsSync(join(folder, 'start.cjs')) || !existsSync(stamps)) return false;
  return (JSON.parse(readFileSync(stamps, 'utf8')) as Stamp[]).every(([path, time]) => timeOf(path) === time);
}

/**
 * The script that runs the bundle, or the sources if one has changed. A CommonJS program is part of it, since each file
 * that Node loads takes a millisecond.
 */
const startFile = (program: Program, name: string, stamps: Stamp[], main?: string): string => `"use strict";
{
  const { statSync } = require('node:fs');
  const root = '../../../../';
  const isFresh = ([path, time]) => statSync(__dirname + '/' + root + path, { throwIfNoEntry: false })?.mtimeMs === time;
  if (!${JSON.stringify(stamps)}.every(isFresh)) return void import(root + ${JSON.stringify(program.main)});
}
${main ? `__filename = __dirname + '/${name}/main.cjs';\n${main}` : `import('./${name}/main.mjs');`}`;

async function update(cacheName: string, program: Program): Promise<void> {
  const place = `node_modules/.cache/orvik/${cacheName}`;
  const folder = join(root, place);
  if (isFresh(folder)) return;
  ensureOwn(place);
  const { files, sources } = await bundle(program, { toRoot: '../../../../../', packages: ['trash'] });
  const stamps = [...sources, 'package-lock.json', ...builders].map((path): Stamp => [path, timeOf(path)]);

  // Running programs may still load files of an older build: each has a folder of its own.
  const hash = createHash('sha256');
  for (const { contents } of files) hash.update(contents);
  const name = hash.digest('hex').slice(0, 16);
  mkdirSync(join(folder, name), { recursive: true });
  let main: string | undefined;
  for (const file of files)
    if (file.name === 'main.cjs') main = Buffer.from(file.contents).toString();
    else replace(join(folder, name, file.name), file.contents);
  replace(join(folder, 'start.cjs'), startFile(program, name, stamps, main));
  replace(join(folder, 'stamps.json'), JSON.stringify(stamps));
  removeReplaced(folder);
}

/** Removes the builds that were replaced more than a day ago, each when the next one was made. */
function removeReplaced(folder: string): void {
  const builds = readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => ({ path: join(folder, name), made: statSync(join(folder, name)).mtimeMs }))
    .sort((one, other) => other.made - one.made);
  const yesterday = Date.now() - 24 * 60 * 60 * 1000;
  for (const [index, { made }] of builds.entries())
    if (made < yesterday && builds[index + 1]) rmSync(builds[index + 1]!.path, { recursive: true, force: true });
}

function replace(path: string, contents: string | Uint8Array): void {
  writeFileSync(`${path}.new`, contents);
  renameSync(`${path}.new`, path);
}

compileNative();
await Promise.all([update('cli', programs.cli), update('host', programs.host)]);

import { spawnSync } from 'node:child_process';
import { mkdirSync, renameSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { root } from './bundle.ts';
import { pinnedNode } from './setup.mjs';

/** What the back end has in C, from where it looks for it. */
export const manyFiles = 'cli/dist/many-files.node';

const timeOf = (path: string): number => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;

/** Compiles it where there is a compiler. Without it everything works, and large folders take longer. */
export function compileManyFiles(): void {
  if (process.platform !== 'linux') return;
  const [source, target] = [join(root, 'cli/store/many-files.c'), join(root, manyFiles)];
  if (timeOf(target) >= timeOf(source)) return;
  mkdirSync(dirname(target), { recursive: true });
  const headers = join(dirname(pinnedNode), '../include/node');
  const draft = `${target}.${process.pid}`;
  const options = ['-O2', '-shared', '-fPIC', '-pthread', '-I', headers, source, '-o', draft];
  if (spawnSync('gcc', options, { stdio: 'ignore' }).status === 0) renameSync(draft, target);
}

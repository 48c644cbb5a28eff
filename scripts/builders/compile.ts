import { spawnSync } from 'node:child_process';
import { existsSync, globSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { ensureOwn, pinnedNode, root } from '../setup.mjs';

/** Where the back end looks for its modules in C. */
export const nativeFolder = 'cli/dist';

const timeOf = (path: string): number => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;

/** Compiles the modules in C, if that is possible. Without them everything works, but slower, which is said once. */
export function compileNative(): void {
  if (process.platform !== 'linux') return;
  const folder = join(root, nativeFolder);
  const modules = globSync('cli/store/disk/*.c', { cwd: root }).map((file) => ({
    source: join(root, file),
    target: join(folder, `${basename(file, '.c')}.node`),
  }));
  const outdated = modules.filter(({ source, target }) => timeOf(target) < timeOf(source));
  if (!outdated.length) return;
  // There was no way before: without a change nothing is written now, so this may be the clone of somebody else.
  const told = join(folder, 'not-compiled');
  const isTold = existsSync(told);
  if (!isTold) ensureOwn(nativeFolder);
  mkdirSync(folder, { recursive: true });
  const complaint = outdated.map(({ source, target }) => compile(source, target)).find(Boolean);
  if (!complaint) rmSync(told, { force: true });
  else if (!isTold) {
    console.log(`Status and sync will be slower with many files: ${complaint}`);
    writeFileSync(told, '');
  }
}

/** Gives what went wrong. Then nothing is left of the module: an older one wouldn't fit the rest of the program. */
export function compile(source: string, target: string): string | undefined {
  const headers = join(dirname(pinnedNode), '../include/node');
  const draft = `${target}.${process.pid}`;
  // No fused multiply-add: its rounding would give other file times than Node's.
  const options = ['-O2', '-ffp-contract=off', '-shared', '-fPIC', '-pthread', '-I', headers, source, '-o', draft];
  const { error, status, stderr } = spawnSync('gcc', options, { encoding: 'utf8' });
  if (status === 0) {
    renameSync(draft, target);
    return undefined;
  }
  rmSync(target, { force: true });
  return error ? 'there is no gcc here.' : `gcc can't compile their code.\n${stderr.trim()}`;
}

import { spawnSync } from 'node:child_process';
import { existsSync, globSync, mkdirSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { root } from './bundle.ts';
import { pinnedNode } from './setup.mjs';

/** Where the back end looks for its modules in C. */
export const nativeFolder = 'cli/dist';

const timeOf = (path: string): number => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;

/** Compiles the modules in C, if there is a compiler. Without one everything works, but slower, which is said once. */
export function compileNative(): void {
  if (process.platform !== 'linux') return;
  mkdirSync(join(root, nativeFolder), { recursive: true });
  const told = join(root, nativeFolder, 'no-compiler');
  const hasCompiler = !spawnSync('gcc', ['--version'], { stdio: 'ignore' }).error;
  if (!hasCompiler && !existsSync(told)) {
    console.log('There is no gcc here, so status and sync will be slower with many files.');
    writeFileSync(told, '');
  }
  if (!hasCompiler) return;
  const headers = join(dirname(pinnedNode), '../include/node');
  for (const file of globSync('cli/store/**/*.c', { cwd: root })) {
    const [source, target] = [join(root, file), join(root, nativeFolder, `${basename(file, '.c')}.node`)];
    if (timeOf(target) >= timeOf(source)) continue;
    const draft = `${target}.${process.pid}`;
    // No fused multiply-add: its rounding would give other file times than Node's.
    const options = ['-O2', '-ffp-contract=off', '-shared', '-fPIC', '-pthread', '-I', headers, source, '-o', draft];
    if (spawnSync('gcc', options, { stdio: 'ignore' }).status === 0) renameSync(draft, target);
  }
}

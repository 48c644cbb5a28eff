import { join } from 'node:path';
import { diskBytes } from './disk-names.ts';

/** Written in C, where many threads cost next to nothing. It takes the root and the paths, each with a "\0" behind it. */
type FillPrints = (texts: Buffer, prints: Float64Array) => void;

let fillPrints: FillPrints | undefined;

function load(): FillPrints {
  const module = { exports: {} };
  try {
    process.dlopen(module, join(import.meta.dirname, '../dist/folder-prints.node'));
    return module.exports as FillPrints;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ERR_DLOPEN_FAILED') throw error;
    // Not every system has a compiler for it. Then nobody can tell, and whoever asks looks for himself.
    return () => {};
  }
}

/** A number for each folder that changes with anything directly in it; 0 where nobody can tell. */
export function folderPrints(root: string, paths: readonly string[]): Float64Array {
  const prints = new Float64Array(paths.length);
  (fillPrints ??= load())(diskBytes([root, ...paths, ''].join('\0')), prints);
  return prints;
}

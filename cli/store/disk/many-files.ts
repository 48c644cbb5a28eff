import { diskBytes } from '../../disk-names.ts';
import { loadNative } from './native.ts';

/**
 * In C, since starting a thread there costs next to nothing. A status of 50,000 files takes 0.6 of the time with it.
 */
interface ManyFiles {
  /** Takes the root and the paths, each terminated by "\0". */
  fillPrints(texts: Buffer, prints: Float64Array): void;
}

let loaded: Partial<ManyFiles> | undefined;
const native = (): Partial<ManyFiles> => (loaded ??= loadNative<ManyFiles>('many-files') ?? {});

/**
 * A fingerprint of each folder: a hash over names, sizes, times and inodes of what is directly in it. 0 where it can't
 * be computed: then the folder has to be compared file by file.
 */
export function folderPrints(root: string, paths: readonly string[]): Float64Array {
  const prints = new Float64Array(paths.length);
  native().fillPrints?.(diskBytes([root, ...paths, ''].join('\0')), prints);
  return prints;
}

import { diskBytes } from './disk-names.ts';
import { loadNative } from './native.ts';

/** Written in C, where many threads cost next to nothing. */
interface ManyFiles {
  /** Takes the root and the paths, each with a "\0" behind it. */
  fillPrints(texts: Buffer, prints: Float64Array): void;
}

let loaded: Partial<ManyFiles> | undefined;
const native = (): Partial<ManyFiles> => (loaded ??= loadNative<ManyFiles>('many-files') ?? {});

/** A number for each folder that changes with anything directly in it; 0 where nobody can tell: whoever asks looks himself. */
export function folderPrints(root: string, paths: readonly string[]): Float64Array {
  const prints = new Float64Array(paths.length);
  native().fillPrints?.(diskBytes([root, ...paths, ''].join('\0')), prints);
  return prints;
}

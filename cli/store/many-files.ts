import { join } from 'node:path';
import { diskBytes } from './disk-names.ts';
import { statsAt } from './files.ts';
import { loadNative } from './native.ts';

/** Written in C, where many threads cost next to nothing. */
interface ManyFiles {
  /** Takes the root and the paths, each with a "\0" behind it. */
  fillPrints(texts: Buffer, prints: Float64Array): void;
  /** Takes names that begin and end at these places of a text. */
  fillTimes(folder: Buffer, text: Buffer, places: Int32Array, times: Float64Array): void;
}

let loaded: Partial<ManyFiles> | undefined;
const native = (): Partial<ManyFiles> => (loaded ??= loadNative<ManyFiles>('many-files') ?? {});

/** A number for each folder that changes with anything directly in it; 0 where nobody can tell: whoever asks looks himself. */
export function folderPrints(root: string, paths: readonly string[]): Float64Array {
  const prints = new Float64Array(paths.length);
  native().fillPrints?.(diskBytes([root, ...paths, ''].join('\0')), prints);
  return prints;
}

/**
 * When files of one folder were changed last, in milliseconds; 0 where there is none. Their names begin and end at these
 * places of a text.
 */
export function fileTimes(folder: string, text: Buffer, places: Int32Array): Float64Array {
  const times = new Float64Array(places.length / 2);
  const { fillTimes } = native();
  if (fillTimes) fillTimes(diskBytes(`${folder}\0`), text, places, times);
  else
    times.forEach((_, i) => {
      const name = text.toString('latin1', places[2 * i], places[2 * i + 1]);
      times[i] = statsAt(join(folder, name))?.mtimeMs ?? 0;
    });
  return times;
}

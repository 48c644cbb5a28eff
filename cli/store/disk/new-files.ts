import { widenPool } from '../../durable.ts';
import { loadNative } from './native.ts';

type BringContents = (texts: Buffer, facts: Float64Array) => Promise<void>;

/**
 * Writes files on several threads, where the C module could be compiled. `texts` names the supply, the store and the
 * folder of the files, then a content and a path for each; with an empty path, the content is only linked into the
 * store. `facts` has size and mode of each file, which are replaced by its mtime and ctime.
 */
export function bringContents(texts: readonly string[], facts: Float64Array): Promise<void> | undefined {
  const bring = loadNative<BringContents>('new-files');
  if (!bring) return undefined;
  widenPool();
  return bring(Buffer.from(`${texts.join('\0')}\0`), facts);
}

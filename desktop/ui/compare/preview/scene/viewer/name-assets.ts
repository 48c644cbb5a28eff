import { decodeRef } from '../decode-ref.ts';
import type { ExternalAsset } from './viewer-messages.ts';

/** The parts of a reference, whichever system wrote it. */
export const partsOf = (reference: string): string[] => decodeRef(reference).replaceAll('\\', '/').split('/');

/** Names files by their last part, with as many folders before it as it takes to tell them apart. */
export function nameAssets(assets: readonly Omit<ExternalAsset, 'name'>[]): ExternalAsset[] {
  const paths = assets.map(({ originalRef }) => partsOf(originalRef));
  return assets.map((asset, at) => {
    const own = paths[at]!;
    const nameWith = (count: number): string => own.slice(-count).join('/');
    const isShared = (count: number): boolean =>
      paths.some((path, place) => place !== at && path.slice(-count).join('/') === nameWith(count));
    let count = 1;
    while (count < own.length && isShared(count)) count++;
    return { ...asset, name: nameWith(count) };
  });
}

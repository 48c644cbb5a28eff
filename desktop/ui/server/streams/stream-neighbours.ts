import { findStreamSpec, isNoStream, type StreamListing } from '../../server-data/index.ts';

/** The listing without what is further away than one step. A stream that isn't listed leaves it as it is. */
export function filterToNeighbours(listing: StreamListing, current: string): StreamListing {
  const here = findStreamSpec(listing.specs, current);
  if (!here) return listing;
  const parent = here.getParent();
  const near = isNoStream(parent) ? [current] : [current, parent];
  const specs = listing.specs.filter((spec) => near.includes(spec.getStream()) || spec.getParent() === current);
  return { ...listing, specs };
}

// How an installed program finds newer releases: it knows the address of the feed, where a file for its system describes
// the newest.
import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { manifest } from '../../desktop/app/shared/manifest.ts';

/** Has the program with these resources update itself from a feed. */
export const nameFeed = (resources: string, feed: string): void =>
  writeFileSync(join(resources, 'app-update.yml'), `url: ${JSON.stringify(feed)}\n`);

/** Writes the description that programs of a system read. Publish it beside the packages that it names. */
export function describeRelease(folder: string, platform: NodeJS.Platform, packages: string[]): void {
  const files = packages.map((url) => {
    const content = readFileSync(join(folder, url));
    return { url, sha512: createHash('sha512').update(content).digest('base64'), size: content.length };
  });
  writeFileSync(join(folder, `${platform}.yml`), JSON.stringify({ version: manifest.version, files }, null, 2));
}

// The thumbnail daemon: renders thumbnails and serves them over HTTP on a local port.
// `td --port 0` reads from its input where to write how it can be reached, and ends with the program that started it.
import { randomBytes } from 'node:crypto';
import { renameSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { parseArgs } from 'node:util';
import { cacheFolder } from './cache-folder.ts';
import { DiskCache } from './disk-cache.ts';
import { Pictures } from './pictures.ts';
import { DrawingPool } from './render/index.ts';
import { createPictureServer } from './server.ts';

const cacheCapacity = 512 * 1024 * 1024;
const picture = (name: string): string => join(import.meta.dirname, 'pictures', `${name}.png`);

const parent = process.ppid;
const { values } = parseArgs({ options: { port: { type: 'string', default: '0' } } });
const infoFile = (await text(process.stdin)).trim();

const pool = new DrawingPool();
const cache = new DiskCache(cacheFolder(process.env), cacheCapacity);
const key = randomBytes(24).toString('base64url');
const server = createPictureServer(new Pictures({ pool, cache, folderPicture: picture('folder') }), key);
server.listen(Number(values.port), '127.0.0.1', () => {
  const { port } = server.address() as AddressInfo;
  const info = {
    port: `127.0.0.1:${port}`,
    dir: `file://${picture('folder')}`,
    file: `file://${picture('file')}`,
    up: `file://${picture('folder-up')}`,
    key,
  };
  // By rename, since the host reads the file as soon as it exists. Mode and random name keep the key from other users,
  // who may be able to list the folder.
  const unfinished = join(dirname(infoFile), `td-${randomBytes(12).toString('hex')}`);
  writeFileSync(unfinished, JSON.stringify(info), { mode: 0o600, flag: 'wx' });
  renameSync(unfinished, infoFile);
  pool.warmUp();
});

function isAlone(): boolean {
  if (process.ppid !== parent) return true;
  try {
    process.kill(parent, 0);
    return false;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH';
  }
}
setInterval(() => isAlone() && process.exit(), 1000);
// Sent by the host. `process.exit` runs the exit handlers, which remove the browser's temporary files.
process.once('SIGTERM', () => process.exit());
setTimeout(() => void cache.tidy(), 60_000);

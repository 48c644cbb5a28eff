import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/** A port of this machine as the system's list of connections writes it. */
const end = (port: number | undefined): string => `0100007F:${(port ?? 0).toString(16).toUpperCase().padStart(4, '0')}`;

/**
 * Whether a program of the same person has made a connection: everybody on this machine can reach the port, and may not
 * see the pictures in folders that are closed to them. Where the system doesn't tell whose it is, it counts as theirs.
 */
export async function isOwnConnection({ remotePort, localPort }: Socket): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  const list = await readFile('/proc/net/tcp', 'utf8').catch(() => '');
  const row = list.split('\n').find((line) => line.includes(` ${end(remotePort)} ${end(localPort)} `));
  const owner = row?.trim().split(/\s+/)[7];
  return owner === undefined || Number(owner) === process.getuid!();
}

import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/** An end of a connection as the system's lists write it: the bytes of its address as a number of this processor. */
function end(address = '', port = 0): string {
  const bytes = address
    .replace(/^::ffff:/, '')
    .split('.')
    .reverse();
  const hex = (number: number, digits: number): string => number.toString(16).toUpperCase().padStart(digits, '0');
  return `${bytes.map((byte) => hex(Number(byte), 2)).join('')}:${hex(port, 4)}`;
}

/** A program may come to an address of IPv4 by a socket of IPv6, which stands in a list of its own. */
const lists = { '/proc/net/tcp': '', '/proc/net/tcp6': '0000000000000000FFFF0000' };

/**
 * Whether a program of the same person has made a connection: everybody on this machine can reach the port, and may not
 * see the pictures in folders that are closed to them. Only Linux tells whose a connection is.
 */
export async function isOwnConnection(socket: Socket): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  const { remoteAddress, remotePort, localAddress, localPort } = socket;
  for (const [file, before] of Object.entries(lists)) {
    const ends = ` ${before}${end(remoteAddress, remotePort)} ${before}${end(localAddress, localPort)} `;
    const row = (await readFile(file, 'utf8').catch(() => '')).split('\n').find((line) => line.includes(ends));
    if (row) return Number(row.trim().split(/\s+/)[7]) === process.getuid!();
  }
  return false;
}

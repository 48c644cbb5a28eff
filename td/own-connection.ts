import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/** Formats address and port as in /proc/net/tcp: hexadecimal, the address in little-endian order. */
function end(address = '', port = 0): string {
  const bytes = address
    .replace(/^::ffff:/, '')
    .split('.')
    .reverse();
  const hex = (number: number, digits: number): string => number.toString(16).toUpperCase().padStart(digits, '0');
  return `${bytes.map((byte) => hex(Number(byte), 2)).join('')}:${hex(port, 4)}`;
}

/** The lists, with the prefix of IPv4 addresses: an IPv6 socket can connect to one too. */
const lists = { '/proc/net/tcp': '', '/proc/net/tcp6': '0000000000000000FFFF0000' };

/**
 * Whether a process of the same user has opened the connection. Other users of this machine can reach the port too, but
 * must not see files that are closed to them. Only Linux tells the owner of a connection.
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

import { open } from 'node:fs/promises';
import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { manifest } from '../shared/manifest.ts';

const { crashReports, analytics, anthropic } = manifest.services;

const loopback = ['localhost', '127.0.0.1'];
const hostOf = (address: string): string => (URL.canParse(address) ? new URL(address).hostname : '');

/** The machines of the services that this build names. */
export const serviceHosts = [crashReports, analytics, anthropic].map(hostOf).filter((host) => host !== '');

/** Whether windows may load something from an address; everything else is refused and logged. */
export function isAllowedAddress(address: string, hosts = serviceHosts): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  if (['file:', 'devtools:'].includes(protocol)) return true;
  if (['http:', 'ws:'].includes(protocol) && loopback.includes(hostname)) return true;
  return hosts.includes(hostname);
}

export function filterRequest(address: string): boolean {
  const allowed = isAllowedAddress(address);
  if (!allowed) console.log(`Blocked url: ${address}`);
  return allowed;
}

/**
 * Frames show PDFs and nothing else: to the browser all files are one site, and a page on disk could reach into ours.
 * Stored versions of files have no ending; the browser then judges by the content, as we do here.
 */
export async function allowsFrame(address: string): Promise<boolean> {
  if (!address.startsWith('file:')) return false;
  const path = fileURLToPath(address);
  const ending = extname(path).toLowerCase();
  return ending ? ending === '.pdf' : (await headOf(path)) === '%PDF-';
}

async function headOf(path: string): Promise<string> {
  try {
    await using file = await open(path);
    const { buffer } = await file.read(Buffer.alloc(5), 0, 5, 0);
    return buffer.toString('latin1');
  } catch {
    return ''; // a folder, or nothing at all
  }
}

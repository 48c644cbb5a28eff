import { manifest } from '../shared/manifest.ts';

const { crashReports, analytics, anthropic } = manifest.services;

const loopback = ['localhost', '127.0.0.1'];
const hostOf = (address: string): string => (URL.canParse(address) ? new URL(address).hostname : '');

/** The hosts of the services in the manifest. */
export const serviceHosts = [crashReports, analytics, anthropic].map(hostOf).filter((host) => host !== '');

/** The machine of a Windows share; an empty text for a folder of this machine. */
const machineOf = (folder: string): string => (/^[\\/]{2}/.test(folder) ? hostOf(`file:${folder}`) : '');

/**
 * Whether windows may load something from an address; everything else is refused and logged. Windows signs in to any
 * machine that a file is asked of, so a picture could send that to a stranger: only those of open `folders` are asked, and
 * the one that this program lies on.
 */
export function isAllowedAddress(address: string, folders: readonly string[], hosts = serviceHosts): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  if (protocol === 'file:') return ['', ...[import.meta.dirname, ...folders].map(machineOf)].includes(hostname);
  if (protocol === 'devtools:') return true;
  if (['http:', 'ws:'].includes(protocol) && loopback.includes(hostname)) return true;
  return hosts.includes(hostname);
}

export function filterRequest(address: string, folders: readonly string[]): boolean {
  const allowed = isAllowedAddress(address, folders);
  if (!allowed) console.log(`Blocked url: ${address}`);
  return allowed;
}

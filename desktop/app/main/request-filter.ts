import { manifest } from '../shared/manifest.ts';

const { crashReports, analytics, anthropic } = manifest.services;

const loopback = ['localhost', '127.0.0.1'];
const hostOf = (address: string): string => (URL.canParse(address) ? new URL(address).hostname : '');

/** The hosts of the services in the manifest. */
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

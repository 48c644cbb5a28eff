import { manifest } from '../shared/manifest.ts';

const { crashReports, analytics, anthropic } = manifest.services;

const loopback = ['localhost', '127.0.0.1'];
const hostOf = (address: string): string => (URL.canParse(address) ? new URL(address).hostname : '');

/** Whether windows may load something from an address; everything else is refused and logged. */
export function isAllowedAddress(address: string, services: string[] = [crashReports, analytics, anthropic]): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  if (['file:', 'devtools:', 'ws:'].includes(protocol)) return true;
  if (protocol === 'http:' && loopback.includes(hostname)) return true;
  return services.some((service) => hostOf(service) === hostname && hostname !== '');
}

export function filterRequest(address: string): boolean {
  const allowed = isAllowedAddress(address);
  if (!allowed) console.log(`Blocked url: ${address}`);
  return allowed;
}

/** Whether what is sent to an address stays between the two ends: it goes over HTTPS, or never leaves this machine. */
export function isSecureAddress({ protocol, hostname }: URL): boolean {
  return protocol === 'https:' || (protocol === 'http:' && ['localhost', '127.0.0.1'].includes(hostname));
}

import { isAbsolute, join, resolve } from 'node:path';
import { ownFolder } from '../app-data.ts';

export interface Address {
  /** As it was written. */
  port: string;
  /** Where the server keeps everything: it has no process of its own. */
  folder: string;
  /** Reached through "ssl:", so its identity has to be trusted first. */
  secure: boolean;
  /** Given as localhost, not as a folder: the settings of any downloaded workspace can name a folder. */
  local: boolean;
  /** On the default port: only there the first sign-in creates a server, so that a mistyped port doesn't. */
  first: boolean;
}

const defaultPort = 1666;

/**
 * Parses `localhost:PORT` or an absolute folder, with or without a leading `ssl:`; other addresses aren't supported.
 *
 * Nor are Windows shares: Windows signs in to any machine whose folder is looked at, and the settings may be a stranger's.
 * As a drive with a letter, only shares can be named that the user has connected.
 */
export function parseAddress(port: string, platform: string = process.platform): Address | undefined {
  const [, ssl, rest] = /^(ssl:)?(.*)$/is.exec(port.trim())!;
  const secure = ssl !== undefined;
  const named = /^(?:localhost|127\.0\.0\.1)(?::(\d{1,5}))?$/i.exec(rest!);
  if (named) {
    const number = Number(named[1] ?? defaultPort);
    if (number < 1 || number > 65_535) return undefined;
    return {
      port,
      secure,
      local: true,
      first: number === defaultPort,
      folder: join(ownFolder(), 'servers', `${number}`),
    };
  }
  if (platform === 'win32' && /^[\\/]{2}/.test(rest!)) return undefined;
  return isAbsolute(rest!) ? { port, secure, local: false, first: false, folder: resolve(rest!) } : undefined;
}

import { isAbsolute, join, resolve } from 'node:path';
import { applicationData } from '../app-data.ts';

export interface Address {
  /** As it was written. */
  port: string;
  /** The folder that is the server. */
  folder: string;
  /** Reached through "ssl:", so its identity has to be trusted first. */
  secure: boolean;
  /** Whether this machine's own name leads there, and not a folder that anybody's settings may name. */
  local: boolean;
  /** The one server that the first sign-in makes. A mistyped port makes none. */
  first: boolean;
}

const defaultPort = 1666;

/** Reads `localhost:PORT` or an absolute folder, with or without a leading `ssl:`; anything else is out of reach. */
export function parseAddress(port: string): Address | undefined {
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
      folder: join(applicationData(), 'orvik', 'servers', `${number}`),
    };
  }
  return isAbsolute(rest!) ? { port, secure, local: false, first: false, folder: resolve(rest!) } : undefined;
}

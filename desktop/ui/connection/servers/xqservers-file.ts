import { joinPath, SharedListFile } from '../../core/index.ts';
import type { CheckClock } from './check-clock.ts';
import type { ServerUser } from './known-servers.ts';

export const XQ_SERVERS_FILENAME = 'xqservers.json';

/** A server and a user of it, as the file keeps them. */
export interface StoredServer extends ServerUser, Partial<CheckClock> {
  hidden: boolean;
}

function readEntry(value: unknown): StoredServer[] {
  const { xqport, xquser, hidden, lastCheckedAt, firstFailedAt } = (value ?? {}) as Record<keyof StoredServer, unknown>;
  if (typeof xqport !== 'string' || typeof xquser !== 'string' || !xqport) return [];
  const clock = typeof lastCheckedAt === 'number' && {
    lastCheckedAt,
    ...(typeof firstFailedAt === 'number' && { firstFailedAt }),
  };
  return [{ xqport, xquser, hidden: hidden === true, ...clock }];
}

/** The servers that this person has worked with, one entry for each user. */
export function xqServersFile(profileFolder: string): SharedListFile<StoredServer> {
  return new SharedListFile(
    joinPath(profileFolder, XQ_SERVERS_FILENAME),
    (parsed) => (parsed as unknown[]).flatMap(readEntry),
    (servers) => servers,
  );
}

import { existsSync } from 'node:fs';
import { dirname, join, relative, sep } from 'node:path';
import { chosenCharset } from '../app-data.ts';
import { Failure } from '../failure.ts';
import { hadBelow } from './have.ts';
import { findTicket, trustedFingerprint } from './keyring.ts';
import { isWithin, leadsOut, realPath, storeName } from '../paths.ts';
import type { Settings } from '../settings.ts';
import { parseAddress, type Address } from './address.ts';
import { findClient, type Client } from './clients.ts';
import { openServer, type Server } from './db.ts';
import { holderOf } from './users.ts';

/** A server on which the user of the settings is signed in. */
export interface Session {
  server: Server;
  user: string;
  token: string;
  expires: number;
}

/** A session of a folder that belongs to one of the user's client workspaces. */
export interface ClientSession extends Session {
  client: Client;
}

// Each of these checks a little more than the one before, so that people hear first of what they have to mend first.

export function addressOf(settings: Settings): Address {
  const address = parseAddress(settings.port);
  if (address) return address;
  const hint = /^(ssl:)?[\\/]{2}/i.test(settings.port) ? ' A share needs a drive letter: connect it as a drive.' : '';
  const message = settings.port ? `"${settings.port}" isn't a server address.${hint}` : 'No server is set up here.';
  throw new Failure('noConnection', message);
}

export function reachServer(settings: Settings): Server {
  const address = addressOf(settings);
  const server = openServer(address);
  if (!server) throw new Failure('noConnection', `There is no server at ${address.port}.`);
  return server;
}

export function checkTrust(server: Server): Server {
  if (!server.address.secure) return server;
  const trusted = trustedFingerprint(server.address.folder);
  if (!trusted)
    throw new Failure(
      'untrustedServer',
      `The identity of ${server.address.port} is not trusted yet: ${server.fingerprint}.`,
    );
  if (trusted !== server.fingerprint)
    throw new Failure('changedServer', `The identity of ${server.address.port} has changed to ${server.fingerprint}.`);
  return server;
}

/** Unicode servers require a character set; all others reject one. */
function checkCharset(server: Server, settings: Settings): void {
  const charset = settings.charset || chosenCharset(settings.port);
  const given = charset !== '' && charset !== 'none';
  if (server.unicode && !given)
    throw new Failure('charsetMissing', `${server.address.port} is a Unicode server. Choose a character set.`);
  if (!server.unicode && given)
    throw new Failure(
      'serverNotUnicode',
      `${server.address.port} isn't a Unicode server, so it takes no character set.`,
    );
}

export function signedIn(settings: Settings, { charset = true } = {}): Session {
  const server = checkTrust(reachServer(settings));
  if (charset) checkCharset(server, settings);
  const ticket = findTicket(server.address.folder, settings.user);
  if (!ticket) throw new Failure('notSignedIn', `You are not signed in to ${server.address.port}.`);
  const holder = holderOf(server, ticket.token);
  if (!holder) throw new Failure('sessionExpired', `Your session on ${server.address.port} has ended. Sign in again.`);
  return { server, token: ticket.token, ...holder };
}

export function inClient(settings: Settings): ClientSession {
  const session = signedIn(settings);
  if (!settings.client) throw new Failure('noClientHere', `${settings.folder} doesn't belong to a client workspace.`);
  const client = findClient(session.server, settings.client);
  if (!client) throw new Failure('noClientHere', `The server has no client workspace "${settings.client}".`);
  if (!isWithin(client.root, settings.folder) || isNamedBelow({ ...session, client }, settings))
    throw new Failure(
      'clientElsewhere',
      `The client workspace "${client.name}" is in ${client.root}, not in ${settings.folder}.`,
    );
  return { ...session, client };
}

/**
 * Whether the settings that name a client workspace lie deeper in it than its own, beside versions, where the server has given
 * nothing. They came with a workspace that was moved or copied there: what the server has for this folder is something else.
 */
function isNamedBelow(session: ClientSession, { client, sources }: Settings): boolean {
  const named = sources.find(({ name, source }) => name === 'XQCLIENT' && source === 'config');
  if (named?.value !== client) return false;
  const top = dirname(named.path);
  const way = relative(realPath(session.client.root), realPath(top));
  if (!way || leadsOut(way) || !existsSync(join(top, storeName))) return false;
  return !hadBelow(session, way.split(sep).join('/')).size;
}

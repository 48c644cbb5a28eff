import { timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { isAbsolute } from 'node:path';
import { isOwnConnection } from './own-connection.ts';
import type { Pictures } from './pictures.ts';

const usualEdge = 512;
const loopbackHost = /^(127\.0\.0\.1|localhost)(:\d+)?$/i;
const year = 365 * 24 * 60 * 60;

/** Serves thumbnails of local files over HTTP, to programs of the same user that know the key. */
export function createPictureServer(pictures: Pictures, key: string): Server {
  const own = new WeakMap<Socket, Promise<boolean>>();
  const serve = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    if (await own.get(request.socket)) await answer(pictures, key, request, response);
    else refuse(response, 403);
  };
  const server = createServer((request, response) => {
    serve(request, response).catch((error: Error) => {
      console.error(error.message);
      refuse(response, 500);
    });
  });
  return server.on('connection', (socket) => own.set(socket, isOwnConnection(socket)));
}

async function answer(
  pictures: Pictures,
  key: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { pathname, searchParams } = new URL(request.url ?? '', 'http://localhost');
  // Web pages in the person's browser can reach this port too, and would learn from other status codes which files
  // exist.
  if (!isSame(searchParams.get('key') ?? '', key)) return refuse(response, 403);
  // DNS rebinding: a page whose host name resolves to 127.0.0.1 still sends that name.
  if (!loopbackHost.test(request.headers.host ?? '')) return refuse(response, 403);
  if (request.method !== 'GET') return refuse(response, 405);
  if (pathname !== '/get_thumbnail') return refuse(response, 404);
  const path = searchParams.get('url') ?? '';
  const ownPath = searchParams.get('as') ?? path;
  const edge = Number(searchParams.get('maxSize') ?? usualEdge);
  if ([path, ownPath].some((name) => !isAbsolute(name) || name.includes('\0')) || !(edge >= 1))
    return refuse(response, 400);
  const found = await pictures
    .find(path, Math.min(Math.ceil(edge), 2048), ownPath)
    .catch((error: NodeJS.ErrnoException) => {
      if (error.syscall !== 'stat') throw error;
      return undefined;
    });
  if (!found) return refuse(response, 404);
  const mayKeep = found.isFinal && Number(searchParams.get('t')) > 0;
  response
    .writeHead(200, {
      'content-type': found.bytes[0] === 0xff ? 'image/jpeg' : 'image/png',
      'content-length': found.bytes.length,
      'cache-control': mayKeep ? `private, max-age=${year}, immutable` : 'no-store',
      // Lets pages of the program read the pixels.
      'access-control-allow-origin': '*',
      'x-content-type-options': 'nosniff',
    })
    .end(found.bytes);
}

/** Compares in constant time. */
function isSame(one: string, other: string): boolean {
  const [first, second] = [Buffer.from(one), Buffer.from(other)];
  return first.length === second.length && timingSafeEqual(first, second);
}

function refuse(response: ServerResponse, status: number): void {
  if (!response.headersSent) response.writeHead(status);
  response.end();
}

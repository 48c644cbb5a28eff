import { Failure } from '../failure.ts';
import type { Server } from './db.ts';

export const depotTypes = ['stream', 'local'] as const;
export type DepotType = (typeof depotTypes)[number];

export interface Depot {
  name: string;
  type: DepotType;
  created: number;
}

export function listDepots(server: Server, type = ''): Depot[] {
  const query = server.db.prepare("SELECT name, type, created FROM depot WHERE ? IN ('', type) ORDER BY name");
  return query.all(type) as unknown as Depot[];
}

export function putDepot(server: Server, name: string, type: DepotType): void {
  if (!isDepotName(name)) throw new Failure('refused', `"${name}" isn't a valid name for a depot.`);
  server.db.prepare('INSERT OR IGNORE INTO depot VALUES (?, ?, ?)').run(name, type, Date.now());
  const { type: found } = server.db.prepare('SELECT type FROM depot WHERE name = ?').get(name) as { type: DepotType };
  if (found !== type) throw new Failure('refused', `The type of the depot "${name}" is ${found} and can't be changed.`);
}

const isDepotName = (name: string): boolean => /^[^\s/\\\p{Cc}]+$/u.test(name) && !/^\.+$|\.\.\./.test(name);

// These four characters have a meaning in depot paths, so names escape them.
const marks = { '%': '%25', '#': '%23', '@': '%40', '*': '%2A' } as const;

export const encodeName = (name: string): string =>
  name.replace(/[%#@*]/g, (mark) => marks[mark as keyof typeof marks]);

export const decodeName = (name: string): string =>
  name.replace(/%(?:23|25|40|2A)/gi, (code) => String.fromCharCode(Number.parseInt(code.slice(1), 16)));

import { resolve } from 'node:path';
import type { Address } from './address.ts';
import { findChangelist, numberOf } from './changelists.ts';
import { makeServer, type Server } from './db.ts';
import { depotTypes, putDepot } from './depots.ts';
import { Fields } from './fields.ts';
import { addFirstFiles } from './first-files.ts';
import { putReview } from './reviews.ts';
import { putStream, streamTypes } from './streams.ts';
import { setUser, userStates } from './users.ts';

/** Creates the default depot and stream of a new server, so that work can begin at once. */
export function giveFirstStream(server: Server, owner: string): void {
  putDepot(server, 'depot', 'stream');
  const main = { path: '//depot/main', name: 'main', type: 'mainline', parent: 'none' } as const;
  putStream(server, { ...main, firmerThanParent: false, desc: '', owner });
}

/**
 * Brings a server into the described shape, and makes it first where there is none. What fits already stays untouched.
 * First files are found from `folder`.
 */
export function setUpServer(address: Address, description: unknown, folder = process.cwd()): Server {
  const keys = ['unicode', 'fingerprint', 'users', 'depots', 'streams', 'exclusive', 'properties', 'files', 'reviews'];
  const wanted = new Fields('', description, keys);
  return makeServer(address, (server, isNew) => {
    const { db } = server;
    const unicode = wanted.flag('unicode', server.unicode);
    const fingerprint = wanted.text('fingerprint', server.fingerprint);
    db.prepare('UPDATE server SET unicode = ?, fingerprint = ?').run(unicode ? 1 : 0, fingerprint);

    const users = wanted.objects('users', ['name', 'password', 'state']);
    for (const user of users)
      setUser(server, user.text('name'), {
        password: user.has('password') ? user.text('password') : undefined,
        state: user.has('state') ? user.oneOf('state', userStates) : undefined,
      });

    const owner = users[0]?.text('name') ?? '';
    if (isNew && !wanted.has('depots')) giveFirstStream(server, owner);
    for (const depot of wanted.objects('depots', ['name', 'type']))
      putDepot(server, depot.text('name'), depot.oneOf('type', depotTypes, 'stream'));
    for (const stream of wanted.objects('streams', ['path', 'name', 'type', 'parent', 'firmerthanparent', 'desc'])) {
      const path = stream.text('path');
      const type = stream.oneOf('type', streamTypes, 'mainline');
      putStream(server, {
        path,
        type,
        owner,
        name: stream.text('name', path.slice(path.lastIndexOf('/') + 1)),
        parent: stream.text('parent', 'none'),
        firmerThanParent: stream.flag('firmerthanparent', type === 'release' || type === 'sparserel'),
        desc: stream.text('desc', ''),
      });
    }

    if (wanted.has('exclusive')) {
      db.exec('DELETE FROM exclusive');
      const insert = db.prepare('INSERT OR IGNORE INTO exclusive VALUES (?)');
      for (const pattern of wanted.texts('exclusive')) insert.run(pattern);
    }
    const setProperty = db.prepare('INSERT OR REPLACE INTO property VALUES (?, ?)');
    for (const [name, value] of wanted.entries('properties')) setProperty.run(name, value);

    const files = wanted.objects('files', ['path', 'from']).map((file) => {
      const from = resolve(folder, file.text('from'));
      return { path: file.text('path'), from };
    });
    if (files.length) addFirstFiles(server, owner, files);
    for (const review of wanted.objects('reviews', ['change', 'state'])) {
      const change = numberOf(review.text('change'));
      findChangelist(server, change);
      putReview(server, change, review.text('state'));
    }
  });
}

/**
 * The tables of a server. Paths of files are depot paths in all of them, spelled as commands show them. A changelist 0
 * is the default changelist of a client workspace.
 */
export const serverTables = [
  `CREATE TABLE server (id TEXT NOT NULL, unicode INTEGER NOT NULL, fingerprint TEXT NOT NULL, created INTEGER NOT NULL);
   CREATE TABLE user (name TEXT PRIMARY KEY, password TEXT NOT NULL, state TEXT NOT NULL) WITHOUT ROWID;
   CREATE TABLE ticket (hash TEXT PRIMARY KEY, user TEXT NOT NULL REFERENCES user, expires INTEGER NOT NULL) WITHOUT ROWID;
   CREATE TABLE depot (name TEXT PRIMARY KEY, type TEXT NOT NULL, created INTEGER NOT NULL) WITHOUT ROWID;
   CREATE TABLE stream (path TEXT PRIMARY KEY, depot TEXT NOT NULL REFERENCES depot, name TEXT NOT NULL, type TEXT NOT NULL,
     parent TEXT NOT NULL, firmer INTEGER NOT NULL, desc TEXT NOT NULL, owner TEXT NOT NULL, updated INTEGER NOT NULL) WITHOUT ROWID;
   CREATE TABLE client (name TEXT PRIMARY KEY, owner TEXT NOT NULL, host TEXT NOT NULL, root TEXT NOT NULL,
     stream TEXT NOT NULL, options TEXT NOT NULL, updated INTEGER NOT NULL) WITHOUT ROWID;
   CREATE TABLE property (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
   CREATE TABLE exclusive (pattern TEXT PRIMARY KEY) WITHOUT ROWID;`,

  // What streams show: a line each for what is shared with the parent, imported from elsewhere or left out.
  `ALTER TABLE stream ADD COLUMN paths TEXT NOT NULL DEFAULT 'share ...';

   -- The highest changelist that a client workspace has, and the one up to which it has everything.
   ALTER TABLE client ADD COLUMN latest INTEGER NOT NULL DEFAULT 0;
   ALTER TABLE client ADD COLUMN complete INTEGER NOT NULL DEFAULT 0;

   -- One counter for all. "old" is the number that a submitted changelist had while it was pending.
   CREATE TABLE change (number INTEGER PRIMARY KEY AUTOINCREMENT, old INTEGER NOT NULL, submitted INTEGER NOT NULL,
     user TEXT NOT NULL, client TEXT NOT NULL, stream TEXT NOT NULL, desc TEXT NOT NULL, time INTEGER NOT NULL);
   CREATE INDEX change_client ON change (client, submitted);

   CREATE TABLE revision (path TEXT NOT NULL, rev INTEGER NOT NULL, change INTEGER NOT NULL, action TEXT NOT NULL,
     type TEXT NOT NULL, hash TEXT NOT NULL, size INTEGER NOT NULL, time INTEGER NOT NULL, PRIMARY KEY (path, rev)) WITHOUT ROWID;
   CREATE INDEX revision_change ON revision (change);

   -- The revisions that client workspaces have on disk. "local" is relative to their root: after a change of the stream it
   -- may be the place of another file.
   CREATE TABLE have (client TEXT NOT NULL, local TEXT NOT NULL, path TEXT NOT NULL, rev INTEGER NOT NULL, PRIMARY KEY (client, local)) WITHOUT ROWID;

   -- "rev" is the revision that the work is based on, "source" the file that it was moved or branched from.
   CREATE TABLE opened (client TEXT NOT NULL, path TEXT NOT NULL, change INTEGER NOT NULL, action TEXT NOT NULL, type TEXT NOT NULL,
     rev INTEGER NOT NULL, locked INTEGER NOT NULL, source TEXT NOT NULL, PRIMARY KEY (client, path)) WITHOUT ROWID;
   CREATE INDEX opened_path ON opened (path);
   CREATE INDEX opened_change ON opened (change);

   -- Files that a submit has closed and that are still writable on disk.
   CREATE TABLE closing (client TEXT NOT NULL, path TEXT NOT NULL, PRIMARY KEY (client, path)) WITHOUT ROWID;

   -- What an open file has to take in, or has taken in once "how" says in which way: revisions of a file, or a shelf.
   -- "base" and "theirs" are contents; an empty one stands for no file. "settled" is the content that this led to, unless
   -- the file held other work already.
   CREATE TABLE resolve (client TEXT NOT NULL, path TEXT NOT NULL, source TEXT NOT NULL, first INTEGER NOT NULL, last INTEGER NOT NULL,
     shelf INTEGER NOT NULL, base TEXT NOT NULL, theirs TEXT NOT NULL, type TEXT NOT NULL, how TEXT NOT NULL,
     settled TEXT, PRIMARY KEY (client, path, source, shelf)) WITHOUT ROWID;

   -- Up to which revision a file has taken in another one, and with which of its own revisions. That one is "pure" when it
   -- holds nothing else that is new.
   CREATE TABLE integrated (path TEXT NOT NULL, source TEXT NOT NULL, last INTEGER NOT NULL, rev INTEGER NOT NULL, change INTEGER NOT NULL,
     pure INTEGER NOT NULL,
     PRIMARY KEY (path, source, last)) WITHOUT ROWID;
   CREATE INDEX integrated_change ON integrated (change);

   CREATE TABLE shelf (change INTEGER NOT NULL, path TEXT NOT NULL, action TEXT NOT NULL, type TEXT NOT NULL, rev INTEGER NOT NULL,
     source TEXT NOT NULL, hash TEXT NOT NULL, size INTEGER NOT NULL, PRIMARY KEY (change, path)) WITHOUT ROWID;

   -- Changes to a stream itself that wait in a changelist.
   CREATE TABLE openstream (client TEXT PRIMARY KEY, stream TEXT NOT NULL, change INTEGER NOT NULL, paths TEXT NOT NULL) WITHOUT ROWID;

   -- Which version of a workspace stands for which changelist; "kind" as in the wire schema.
   CREATE TABLE exchange (client TEXT NOT NULL, hash TEXT NOT NULL, change INTEGER NOT NULL, kind INTEGER NOT NULL,
     PRIMARY KEY (client, hash, change)) WITHOUT ROWID;

   CREATE TABLE review (id INTEGER PRIMARY KEY AUTOINCREMENT, change INTEGER NOT NULL UNIQUE, state TEXT NOT NULL);`,

  // What the default changelist is described with.
  "ALTER TABLE client ADD COLUMN desc TEXT NOT NULL DEFAULT '';",

  // Which version and which files the workspace had when its versions and the server last agreed; empty before that.
  "ALTER TABLE client ADD COLUMN stand TEXT NOT NULL DEFAULT '';",
] as const;

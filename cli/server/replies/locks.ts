import { ProtoCmdCreateLock, ProtoCmdRemoveLock, ProtoXQLockResponse } from '../../../desktop/ui/schema/index.ts';
import { withLock } from '../../database.ts';
import { fill } from '../../fill.ts';
import type { CommandLine } from '../../settings.ts';
import { openElsewhere, openFilesAt, type OpenFile } from '../opened.ts';
import { openSite, type Site } from '../site.ts';
import { Skipped } from '../skipped.ts';

type Input = CommandLine & { files: string[] };

/** Keeps others from submitting open files until they are closed or unlocked. */
export function createLocks(input: Input): ProtoCmdCreateLock {
  const { done, skipped } = setLocks(input, true, (site, file) =>
    openElsewhere(site.server, site.client.name, file.path).some(({ locked }) => locked) ? 'lockedByOther' : undefined,
  );
  return fill(new ProtoCmdCreateLock(), { locks: done, skipped });
}

export function removeLocks(input: Input): ProtoCmdRemoveLock {
  const { done, skipped } = setLocks(input, false, () => undefined);
  return fill(new ProtoCmdRemoveLock(), { unlocked: done, skipped });
}

function setLocks(
  input: Input,
  locked: boolean,
  refusal: (site: Site, file: OpenFile) => Parameters<Skipped['add']>[1] | undefined,
) {
  const site = openSite(input);
  const { server, client } = site;
  const skipped = new Skipped();
  const done: ProtoXQLockResponse[] = [];
  withLock(server.db, () => {
    const update = server.db.prepare('UPDATE opened SET locked = ? WHERE client = ? AND path = ?');
    for (const text of input.files) {
      // Whoever unlocks a folder means the locked files in it.
      const files = openFilesAt(site, text).filter((file) => locked || file.locked);
      if (!files.length) skipped.add(text, 'notOpen');
      for (const file of files) {
        const reason = refusal(site, file);
        if (reason) skipped.add(files.length === 1 ? text : file.path, reason);
        else {
          update.run(locked ? 1 : 0, client.name, file.path);
          done.push(fill(new ProtoXQLockResponse(), { depotfile: file.path }));
        }
      }
    }
  });
  return { done, skipped: skipped.list };
}

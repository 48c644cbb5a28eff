import { digestOf } from '../../store/disk/digest.ts';
import { hasContent } from '../../store/contents/objects.ts';
import { readIgnoreFile, rulesIn } from '../../store/scan/rules.ts';
import type { State, Store } from '../../store/state/model.ts';
import { CurrentReader, type Edit } from '../../store/contents/tree.ts';
import { supply } from './server-contents.ts';
import type { Work } from './work.ts';

// Versions list all files from the server, but the store has the contents of tracked ones only: there may not be room
// for all of them twice.

const rulesOf = ({ root }: Store, { tracked }: State): string =>
  digestOf(JSON.stringify([tracked, readIgnoreFile(root)]));

/** Whether the tracked paths are still those for which the store got its contents. */
export const hasTracked = (store: Store, state: State): boolean => state.supplied === rulesOf(store, state);

/** Copies missing contents of tracked files from the server into the store. */
export async function supplyTracked(work: Work, state: State): Promise<void> {
  const { store } = work;
  const rules = rulesIn(store, state);
  const needed: Edit[] = [];
  const checked = new Set<string>();
  const seen = new Set<string>();
  const look = (reader: CurrentReader, folder: string, at: string): void => {
    if (!folder || seen.has(`${at} ${folder}`)) return;
    seen.add(`${at} ${folder}`);
    for (const [name, item] of reader.items(folder)) {
      const path = at + name;
      if (item.type === 'D') look(reader, item.hash, `${path}/`);
      else if (!checked.has(item.hash) && rules.covers(path)) {
        checked.add(item.hash);
        if (!hasContent(store.folder, item)) needed.push([path, item]);
      }
    }
  };
  // A reader for each version, since it keeps all that it has read.
  for (const { tree } of state.versions) look(new CurrentReader(store.folder), tree, '');
  await supply(work, needed);
  state.supplied = rulesOf(store, state);
}

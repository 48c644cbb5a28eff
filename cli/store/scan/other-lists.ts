import type { State, Store } from '../state/state.ts';
import { storedText } from '../contents/objects.ts';
import { TreeReader } from '../contents/tree.ts';
import { ignoreFile, readIgnoreFile } from './rules.ts';

/**
 * What the ignore files of other versions ignore besides that of the folder: the patterns that the newest versions have
 * got since their line and the current one parted. Whoever goes back to an older version, or switches to an experiment,
 * still has the files in the folder that were ignored before, and they may be the only copies.
 */
export function ignoredElsewhere(store: Store, state: State): string {
  const { head, versions, references } = state;
  const own = versions.get(head.hash);
  const others = new Set(references.map(({ hash }) => hash).filter((hash) => hash !== head.hash));
  if (!own || !others.size) return '';
  const here = readIgnoreFile(store.root);
  const reader = new TreeReader(store.folder);
  const listOf = (hash: string): string => {
    const item = reader.itemsIfKept(versions.get(hash)?.tree ?? '').get(ignoreFile);
    return item?.type === 'F' ? storedText(store.folder, item.hash) : '';
  };
  let below: Set<string> | undefined;
  const added = new Set<string>();
  for (const other of others) {
    const list = listOf(other);
    if (!list || list === here) continue;
    below ??= new Set(lineOf(state, head.hash));
    const parted = [...lineOf(state, other)].find((hash) => below!.has(hash)) ?? '';
    const before = new Set(linesOf(listOf(parted)));
    for (const line of linesOf(list)) if (!before.has(line)) added.add(line);
  }
  return [...added].join('\n');
}

const linesOf = (text: string): string[] => text.split(/\r?\n/);

/** A version and all that it was made of, newest first. */
function* lineOf({ versions }: State, hash: string): Generator<string> {
  for (let at = versions.get(hash); at; at = versions.get(at.parent)) yield at.hash;
}

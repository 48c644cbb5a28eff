import type { State, Store } from '../state/state.ts';
import { lineOf } from '../state/timeline.ts';
import type { Version } from '../state/version-list.ts';
import { storedText } from '../contents/objects.ts';
import { CurrentReader } from '../contents/tree.ts';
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
  const synced = state.ignored?.patterns ?? '';
  if (!own || !others.size) return synced;
  const here = readIgnoreFile(store.root);
  const reader = new CurrentReader(store.folder);
  const listOf = (version: Version | undefined): string => {
    const item = reader.items(version?.tree ?? '').get(ignoreFile);
    return item?.type === 'F' ? storedText(store.folder, item.hash) : '';
  };
  let below: Set<Version> | undefined;
  const added = new Set(linesOf(synced));
  for (const other of others) {
    const list = listOf(versions.get(other));
    if (!list || list === here) continue;
    below ??= new Set(lineOf(versions, own));
    const parted = [...lineOf(versions, versions.get(other))].find((each) => below!.has(each));
    const before = new Set(linesOf(listOf(parted)));
    for (const line of linesOf(list)) if (!before.has(line)) added.add(line);
  }
  return [...added].join('\n');
}

const linesOf = (text: string): string[] => text.split(/\r?\n/);

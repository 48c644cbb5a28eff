import { groundOf, inOrder } from './ground.ts';
import { noteRemoved, readRemoved } from './removed.ts';
import { mainId, newExperiment, type Experiment, type State, type Store } from './model.ts';
import { newTrack, primaryName, replaceVersion } from './timeline.ts';
import { readVersion, removeVersionFiles, versionFiles } from './version-files.ts';
import type { Version } from './version-list.ts';

// Each version has a file of its own. So a list that is older than these files, since it came from a backup or from another
// machine, can be completed.

/** Completes the list of a state that is about to be saved. */
export function completeList(store: Store, state: State): void {
  const gap = findGap(store, state);
  if (!gap) return;
  closeGap(state, gap);
  removeVersionFiles(store, gap.renamed);
  // Whoever has brought a removed version or experiment back stands on it, and goes on from there.
  const returned = [state.head.hash, state.active];
  noteRemoved(
    store,
    gap.removed.filter((name) => !returned.includes(name)),
    returned,
  );
}

/** How a list of versions differs from what lies in the store. */
interface Gap {
  /** Versions that nobody has removed, but the list lacks. */
  lost: Version[];
  /** Versions and experiments that were removed, but the list names again. */
  removed: string[];
  /** Versions that the list has under another hash. */
  renamed: string[];
}

/** Nothing when the list is right. */
export function findGap(store: Store, state: State): Gap | undefined {
  const isRemoved = readRemoved(store, state);
  const unknown = versionFiles(store, (hash) => state.versions.has(hash) || isRemoved(hash));
  const listed = new Map(unknown.length ? Array.from(state.versions, ({ date, hash }) => [date, hash]) : []);
  // One that only shows a changelist gets another hash when it shows another one, but not another date.
  const isRenamed = (each: Version): boolean => each.tree === groundOf(each) && listed.has(each.date);
  const found = unknown.flatMap((hash) => readVersion(store, hash) ?? []);
  const lost = found.filter((each) => !isRenamed(each));
  const renamed = new Map(found.filter(isRenamed).map(({ hash, date }) => [hash, listed.get(date)!]));
  // What was made on top of such a version names its new hash.
  for (const version of lost) version.parent = renamed.get(version.parent) ?? version.parent;
  const removed = [...state.versions.hashes, ...state.experiments.map(({ id }) => id)].filter(isRemoved);
  return lost.length || removed.length || renamed.size ? { lost, removed, renamed: [...renamed.keys()] } : undefined;
}

const rootsOf = ({ versions }: State): Version[] => [...versions].filter(({ parent }) => !versions.has(parent));

/** Completes a list. The current version stays, since the files in the folder are those of it. */
export function closeGap(state: State, { lost, removed }: Gap): void {
  const { hash: here } = state.head;
  for (const hash of removed) {
    const version = hash === here ? undefined : state.versions.get(hash);
    if (!version) continue;
    state.versions.delete(hash);
    replaceVersion(state, hash, state.versions.has(version.parent) ? version.parent : '');
  }
  const isGone = (id: string): boolean => id !== state.active && removed.includes(id);
  state.experiments = state.experiments.filter(({ id }) => !isGone(id));
  state.references = state.references.filter(({ hash, experiment }) => hash && !isGone(experiment));
  addVersions(state, lost);
  const followed = state.references.find(({ name }) => name === state.head.target);
  if (followed?.hash !== here) state.head = { hash: here, target: '' };
}

/** Adds versions to a list. A line leads on to those that were made on top of it, and others begin one of their own. */
export function addVersions(state: State, found: readonly Version[]): void {
  const roots = rootsOf(state);
  for (const version of found) state.versions.put(version);
  const all = inOrder(state);
  for (const version of all.filter((each) => found.includes(each))) {
    const { hash, date } = version;
    // If the parent was removed since the file was written, the version goes on from the newest one before it in its line.
    if (version.parent && !state.versions.has(version.parent)) {
      const before = all.filter((each) => each.date < date);
      const isOfSameLine = ({ experiment }: Version): boolean => experiment?.[0] === version.experiment?.[0];
      version.parent = (before.findLast(isOfSameLine) ?? before.at(-1))?.hash ?? '';
    }
    const { parent } = version;
    // A sync has laid it below the first one.
    const above = parent ? undefined : roots.find((each) => each.date === date + 1);
    if (above) {
      above.parent = hash;
      continue;
    }
    const experiment = experimentOf(state, version);
    const own = state.references.filter((each) => each.experiment === experiment.id);
    const reference = own.find((each) => each.hash === parent);
    if (reference) reference.hash = hash;
    else
      state.references.push({
        name: own.length ? newTrack(state) : primaryName(experiment),
        hash,
        experiment: experiment.id,
      });
  }
  // Their files may come from an older program.
  if (found.length) delete state.namesGrounds;
}

/** The experiment that a version was made in. The list may lack that too. */
function experimentOf(state: State, { experiment: [id, label] = [mainId, ''], parent }: Version): Experiment {
  const known = state.experiments.find((each) => each.id === id);
  if (known) return known;
  const names = new Set(state.experiments.flatMap((each) => [each.name, each.label]).map((each) => each.toLowerCase()));
  let name = label;
  for (let n = 2; names.has(name.toLowerCase()); n++) name = `${label} ${n}`;
  const above = state.versions.get(parent)?.experiment?.[0] ?? mainId;
  const target = primaryName({ id, name });
  const experiment = newExperiment({ id, name, target, parent: above, base: parent });
  state.experiments.push(experiment);
  return experiment;
}

import { isGone, isNew, type Person } from './person.ts';
import type { Place, World } from './world.ts';

/** Contents that somebody discards on purpose, by the place where they are. Elsewhere they must stay. */
export type Choice = Partial<Record<Place, readonly string[]>>;

/** What each command discards that asks for it. All others, and those that are refused, discard nothing. */
const choices: Record<string, (world: World, args: readonly string[]) => Promise<Choice>> = {
  'restore version': async (world, args) => ({ disk: await unsaved(world, args) }),
  /** Without a version, an experiment has no files to put in the place of these. */
  'use experiment': async (world, args) => {
    const [, , name = '--'] = args;
    const { hash } = await experiment(world, name.startsWith('--') ? 'Main' : name);
    return { disk: hash ? await unsaved(world, args) : [] };
  },
  'restore item': async ({ ann }, [, , , path = '']) => ({ disk: ann.hashesOf([path]) }),
  /** New files of one's own stay, and so does what was made where another one was deleted or moved away. */
  revert: async ({ ann }, [, place = '', ...options]) => {
    if (options.includes('--keep-changes')) return {};
    const open = (await ann.open()).filter(
      ({ path, action }) => isAt(place, path) && !/add|branch|delete/.test(action),
    );
    return { disk: ann.hashesOf(open.map(({ path }) => path)) };
  },
  /** People look at a shelf in turns with their own work, and free that before. */
  unshelve: async ({ leftByFree }, args) => ({ disk: args.includes('--experiment') ? [] : leftByFree }),
  'sync changelist': async ({ ann }, args) => ({
    disk: args.includes('--preview') ? [] : await forced(ann, '...', args),
  }),
  'sync files': async ({ ann }, args) => ({ disk: await forced(ann, args[2]!, args) }),

  /** Files without changes go with the version that has them. */
  squash: async (world, [, hash]) => {
    const version = await saved(world, (each) => each !== hash);
    const [{ ann }, changed] = [world, await world.ann.status()];
    const unchanged = ann.hashesOf(Object.keys(ann.files()).filter((path) => !changed.has(path)));
    return { version, disk: unchanged.filter((each) => version.includes(each)) };
  },
  'remove version': async (world, [, , hash]) => ({ version: await saved(world, (each) => each === hash) }),
  'submit cl': async (world, args) => (args.includes('--squash') ? { version: await saved(world, () => true) } : {}),
  'remove experiment': async (world, [, , name]) => {
    const { id } = await experiment(world, name);
    return { version: contentsOf(world, world.listed.get(id) ?? []) };
  },

  shelve: async (world, [, change]) => ({ shelf: await shelved(world, change) }),
  'remove shelve': async (world, [, , change]) => ({ shelf: await shelved(world, change) }),
};

export const choiceOf = async (world: World, args: readonly string[]): Promise<Choice> =>
  (choices[args.slice(0, 2).join(' ')] ?? choices[args[0]!])?.(world, args) ?? {};

/** Whether a path is the one that was named, or below that folder. */
export const isAt = (place: string, path: string): boolean =>
  path === place || (place.endsWith('...') && path.startsWith(place.slice(0, -3)));

/** By force, a sync replaces what is claimed, what the server gave, and a file that was named by itself, but no new ones. */
async function forced(ann: Person, place: string, args: readonly string[]): Promise<string[]> {
  if (!args.includes('--force')) return [];
  const { fstatsList } = await ann.run('describe', 'fstat', '...', '--synced');
  const known = new Set<string>(fstatsList.map(({ filerelpath }: any) => filerelpath));
  for (const [path, status] of await ann.status()) if (isNew(status)) known.delete(path);
  for (const { path, action } of await ann.open()) known[action.endsWith('delete') ? 'delete' : 'add'](path);
  return ann.hashesOf([place, ...[...known].filter((path) => isAt(place, path))]);
}

/** All that is listed as changed, but for what was ignored before: discarding changes doesn't mean that. */
async function unsaved({ ann, onceIgnored }: World, args: readonly string[]): Promise<string[]> {
  const [, mode = 'safe'] = /--mode[ =](\S+)/.exec(args.join(' ')) ?? [];
  if (mode === 'safe') return [];
  const changed = [...(await ann.status())].filter(([, each]) => !isGone(each) && (mode === 'hard' || !isNew(each)));
  const paths = changed.map(([path]) => path);
  return ann.hashesOf(paths.filter((path) => !ann.exists(path) || !onceIgnored.has(path, ann.read(path))));
}

const experiment = async ({ ann }: World, name: string | undefined): Promise<any> =>
  (await ann.experiments()).experimentsList.find((each: any) => each.name === name);

/** The contents of versions. */
const contentsOf = (world: World, hashes: readonly string[]): string[] =>
  hashes.flatMap((hash) => [...(world.saved.get(hash)?.files.values() ?? [])]);

/** Those of some versions of the checked-out experiment. */
async function saved(world: World, isMeant: (hash: string) => boolean): Promise<string[]> {
  const { versionsList } = await world.ann.versions();
  return contentsOf(world, versionsList.map(({ hash }: any) => hash).filter(isMeant));
}

async function shelved({ ann }: World, change = ''): Promise<string[]> {
  const { shelvedfilesList } = await ann.run('describe', 'changelist', change);
  return shelvedfilesList.map(({ digest }: any) => digest);
}

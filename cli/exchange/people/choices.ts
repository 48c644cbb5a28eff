import { isGone, isNew } from './person.ts';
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
  /** New files stay, and so does what was made where another one was deleted or moved away. */
  revert: async ({ ann }, [, path = '', ...options]) => {
    const isChange = (await ann.open()).some((each) => each.path === path && !/add|branch|delete/.test(each.action));
    return { disk: isChange && !options.includes('--keep-changes') ? ann.hashesOf([path]) : [] };
  },
  /** What is claimed, and what the server gave. */
  'sync changelist': async ({ ann }, args) => {
    if (!args.includes('--force') || args.includes('--preview')) return {};
    const { fstatsList } = await ann.run('describe', 'fstat', '...', '--synced');
    const open = (await ann.open()).map(({ path }) => path);
    return { disk: ann.hashesOf([...fstatsList.map(({ filerelpath }: any) => filerelpath), ...open]) };
  },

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

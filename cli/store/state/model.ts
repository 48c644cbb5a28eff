import { VersionList } from './version-list.ts';

/** The store of one workspace. */
export interface Store {
  /** The workspace folder. */
  readonly root: string;
  /** The folder that holds the store: everything here is ours. */
  readonly folder: string;
  /** The folder that the command was given: relative paths start there. */
  readonly from: string;
}

/** Like a branch in git: a name for the newest version of a line. */
export interface Reference {
  name: string;
  hash: string;
  experiment: string;
}

export interface Experiment {
  id: string;
  /** Its name on the command line. Never changes, unlike the label. */
  name: string;
  label: string;
  description: string;
  parent: string;
  /** The version that it started from; empty when there was none. */
  base: string;
  properties: [key: string, value: string][];
  /** The reference that HEAD followed, saved while another experiment is checked out. */
  target: string;
  /** The chosen sides of merge conflicts. */
  choices: Choice[];
}

export interface Choice {
  path: string;
  keep: 'main' | 'experiment';
  /** The hashes of both sides. The choice is valid only while they are the same. */
  main: string;
  experiment: string;
}

/** Everything mutable about a store, in one file that is replaced atomically. */
export interface State {
  name: string;
  /** HEAD: the current version, and the reference that moves with it; "" when detached. */
  head: { hash: string; target: string };
  references: Reference[];
  versions: VersionList;
  /** The experiment that is checked out. */
  active: string;
  experiments: Experiment[];
  /** The staged tree; null when nothing is staged. */
  stage: string | null;
  /** Paths that are tracked with all below them (true), and exceptions (false). "" is the whole workspace. */
  tracked: [path: string, on: boolean][];
  /**
   * A tree of the server revisions that the files here are based on, tracked or not. Undefined before the first
   * contact.
   */
  given?: string;
  /** When a restore first placed files since the server was last told what lies here, by the clock of the disk. */
  restored?: number;
  /** Each version names its ground, as `bringUpToDate` has seen to. */
  namesGrounds?: boolean;
  /** Versions and experiments that the last change removed, until that is noted apart: see removed.ts. */
  removed?: string[];
  /** A hash of the tracking rules for which contents were last fetched from the server. */
  supplied?: string;
}

export const mainId = 'ORVIK_MAIN';

export function newState(name: string): State {
  return {
    name,
    head: { hash: '', target: 'main' },
    references: [],
    versions: VersionList.of([]),
    active: mainId,
    experiments: [newExperiment({ id: mainId, name: 'Main', target: 'main' })],
    stage: null,
    tracked: [],
  };
}

export function newExperiment(
  of: Pick<Experiment, 'id' | 'name' | 'target'> & Partial<Pick<Experiment, 'description' | 'parent' | 'base'>>,
): Experiment {
  return { label: of.name, description: '', parent: '', base: '', properties: [], choices: [], ...of };
}

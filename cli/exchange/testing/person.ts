import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { digestOf } from '../../store/disk/digest.ts';
import { Bit } from '../../store/scan/status-bits.ts';
import type { Answer } from '../../testing.ts';

export type Side = '--mine' | '--theirs';
export type Choose = (path: string) => Side;
export type Orvik = (workdir: string, ...args: string[]) => Promise<Answer>;

export interface Opened {
  /** Below the folder of its stream. */
  path: string;
  depotfile: string;
  action: string;
  change: string;
}

export const pathOf = (depotfile: string): string => depotfile.split('/').slice(4).join('/');

const present = Bit.added | Bit.stageAdded;
/** Neither new nor changed, but gone. */
export const isGone = (status: number): boolean => !(status & ~(Bit.deleted | Bit.stageDeleted));
export const isNew = (status: number): boolean => Boolean(status & present);

/** What a command refused; the flow ends there, as in the window. */
export class Refused extends Error {}

/** The window was closed, or the machine has ended, before the next command. */
export class Ended extends Error {}

const looks = ['status', 'list', 'describe', 'is'];

/**
 * One person in one workspace. Every method is something that people do in the window, as the same list of commands, with
 * the questions that the window asks answered by the arguments.
 */
export class Person {
  readonly name: string;
  readonly root: string;
  private readonly orvik: Orvik;
  /** Paths that this person has ever changed, and when each was taken away. */
  readonly touched = new Set<string>();
  readonly goneAt = new Map<string, number>();
  /** The hashes of what was written by hand in the present step, with their places, and of what was replaced for good. */
  readonly written = new Map<string, string>();
  readonly replaced = new Set<string>();

  /** How many more commands change something before the window ends. */
  commandsLeft = Infinity;

  constructor(name: string, root: string, orvik: Orvik) {
    this.name = name;
    this.root = root;
    this.orvik = orvik;
  }

  async run(...args: string[]): Promise<any> {
    const isChange = !looks.includes(args[0]!) && !args.includes('--preview');
    if (isChange && !this.commandsLeft--) throw new Ended();
    const { body, failure } = await this.orvik(this.root, ...args);
    if (failure) throw new Refused(`${args.slice(0, 3).join(' ')}: ${failure}`);
    return body;
  }

  at = (path: string): string => join(this.root, path);
  exists = (path: string): boolean => !!statSync(this.at(path), { throwIfNoEntry: false })?.isFile();
  read = (path: string): string => readFileSync(this.at(path), 'utf8');
  hashesOf = (paths: readonly string[]): string[] => paths.filter(this.exists).map((path) => digestOf(this.read(path)));

  write(path: string, content: string): void {
    mkdirSync(dirname(this.at(path)), { recursive: true });
    if (this.exists(path)) chmodSync(this.at(path), 0o644);
    // Nobody can save a file over a folder.
    else if (existsSync(this.at(path))) return;
    this.replace(path);
    writeFileSync(this.at(path), content);
    this.touched.add(path);
    this.written.set(digestOf(content), path);
    this.replaced.delete(digestOf(content));
  }

  replace(path: string): void {
    for (const hash of this.hashesOf([path])) this.replaced.add(hash);
  }

  remove(path: string, now: number): void {
    this.replace(path);
    rmSync(this.at(path), { force: true });
    this.touched.add(path);
    this.goneAt.set(path, now);
  }

  /** All files with their contents, but those of the program. */
  files(folder = ''): Record<string, string> {
    const found: Record<string, string> = {};
    for (const entry of readdirSync(this.at(folder), { withFileTypes: true })) {
      const path = folder ? `${folder}/${entry.name}` : entry.name;
      if (/^\.(orvik|xqconfig|xqignore)$/.test(path)) continue;
      if (entry.isDirectory()) Object.assign(found, this.files(path));
      else found[path] = this.read(path);
    }
    return found;
  }

  // What the window knows.

  /** What the window lists as changed, with the status bits. */
  async status(): Promise<Map<string, number>> {
    const { statusesMap } = await this.run(
      'status',
      '--filter',
      'Default',
      '--filter',
      'Directories',
      '--changed-only',
    );
    const hidden = Bit.ignored | Bit.excluded;
    const changed = (statusesMap as [string, any][]).filter(
      ([, { status, statusdelta }]) => status && !(status & hidden) && statusdelta?.stagetoworkdir?.type !== 'D',
    );
    return new Map(changed.map(([path, { status }]) => [path, status]));
  }

  versions = (): Promise<any> => this.run('list', 'versions');
  experiments = (): Promise<any> => this.run('list', 'experiments');

  async active(): Promise<any> {
    const { activeid, experimentsList } = await this.experiments();
    return experimentsList.find(({ id }: any) => id === activeid);
  }

  async pending(): Promise<any[]> {
    return (await this.run('list', 'changelists', 'pending')).changesList;
  }

  async open(): Promise<Opened[]> {
    return (await this.pending()).flatMap(({ changelist, filesList }) =>
      filesList.map(({ depotfile, action }: any) => ({
        path: pathOf(depotfile),
        depotfile,
        action,
        change: changelist.change,
      })),
    );
  }

  // Local versions.

  track = (paths: readonly string[], replace = false): Promise<any> =>
    this.run('track', ...(replace ? ['--replace'] : []), '--', ...paths);
  untrack = (paths: readonly string[]): Promise<any> => this.run('untrack', '--', ...paths);

  async createVersion(message = 'Mine'): Promise<boolean> {
    const paths = [...(await this.status()).keys()];
    if (!paths.length) return false;
    await this.run('stage', '--stage-name', 'main', '--', ...paths);
    await this.run('create', 'version', '--description', message);
    return true;
  }

  /** The window offers "safe" only while nothing new or changed is unsaved. */
  async restore(hash: string, mode: string): Promise<void> {
    if (mode === 'safe' && [...(await this.status()).values()].some((status) => !isGone(status))) return;
    const { referencesList } = await this.versions();
    const target = referencesList.find((each: any) => each.hash === hash)?.name ?? hash;
    await this.run('restore', 'version', target, `--mode=${mode}`);
  }

  async discardAll(): Promise<void> {
    const { head } = await this.versions();
    if (head?.hash) await this.run('restore', 'version', head.target || head.hash, '--mode=hard');
  }

  async discardFile(path: string, toTrash: boolean, now: number): Promise<void> {
    const status = (await this.status()).get(path);
    if (status === undefined) return;
    if (!isNew(status)) await this.run('restore', 'item', 'HEAD', path);
    else if (toTrash) this.remove(path, now);
    else await this.untrack([path]);
  }

  // Experiments. Unsaved changes are saved first, or given up.

  async settle(saves: boolean): Promise<string[]> {
    if (!(await this.status()).size) return [];
    if (!saves) return ['--mode', 'hard'];
    await this.createVersion('Auto saved experiment.');
    return [];
  }

  async use(name: string, saves: boolean): Promise<void> {
    const mode = await this.settle(saves);
    await this.run('use', 'experiment', ...(name === 'Main' ? [] : [name]), ...mode);
  }

  async begin(name: string, saves: boolean): Promise<void> {
    await this.run('create', 'experiment', name, '--preview');
    if ((await this.settle(saves)).length) await this.use((await this.active()).name, false);
    await this.run('create', 'experiment', name);
  }

  /** "Finish": back to Main, with the changes or without. */
  async finish(saves: boolean, applies: boolean): Promise<void> {
    const { name } = await this.active();
    if (name === 'Main') return;
    // Don't discard changes for a merge that would fail.
    if (applies && (await this.conflictsWith(name)).length) return;
    await this.use('Main', saves);
    if (applies) await this.run('copy', 'experiment', name);
  }

  async conflictsWith(name: string): Promise<{ path: string }[]> {
    return (await this.run('list', 'conflicts', 'experiment', name)).conflicts ?? [];
  }

  /** "Close": merges into Main, whatever is checked out. */
  async merge(name: string, saves: boolean, side: Side): Promise<void> {
    const active = (await this.active()).name;
    if (active === 'Main' || active === name) if ((await this.settle(saves)).length) await this.use(active, false);
    const conflicts = (await this.conflictsWith(name)).map(({ path }) => path);
    if (conflicts.length) await this.run('resolve', 'experiment', name, ...conflicts, side);
    await this.run('copy', 'experiment', name, '--merge');
  }

  // The server.

  /** The dialog offers a sync only when there is something to fetch. `choose` answers for each file in the way. */
  async sync({
    change = '',
    how = '--rebase',
    force = false,
    choose = () => '--mine',
  }: { change?: string; how?: string; force?: boolean; choose?: Choose } = {}): Promise<void> {
    const preview = await this.run(
      'sync',
      'changelist',
      '--preview',
      ...(change ? [change] : []),
      '--limit-files',
      '1',
    );
    if (!force && !Number(preview.totalfilecount)) return;
    const args = [change || preview.change, ...(how ? [how] : []), ...(force ? ['--force'] : [])];
    for (let tries = 0; ; tries++) {
      try {
        return await this.run('sync', 'changelist', ...args);
      } catch (error) {
        if (tries > 2 || !(error as Error).message.includes('sync/2')) throw error;
        const [{ data, conflictsList }] = (await this.run('list', 'conflicts', 'local')).conflictsList;
        const set = ['sync', data.myversion, data.theirversion, conflictsList[0].version];
        for (const [path, { isresolved }] of conflictsList[0].conflictsMap)
          if (!isresolved) await this.run('resolve', 'local', ...set, path, choose(path));
      }
    }
  }

  /** Settles what waits in open files: as in the window, all with the same side at once. */
  async resolve(choose: Choose): Promise<void> {
    const { conflictsList } = await this.run('list', 'conflicts', 'xq');
    const chosen = Object.groupBy(
      conflictsList.map(({ clientfile }: any): string => clientfile),
      (path: string) => choose(path.slice(this.root.length + 1)),
    );
    for (const side of ['--mine', '--theirs'] as const)
      if (chosen[side]) await this.run('resolve', 'xq', side, '--', ...chosen[side]);
  }

  /** Returns the number that the changelist was submitted under; none when the other side was chosen for all of it. */
  async submit({
    change = 'default',
    squash = false,
    choose = () => '--mine',
  }: { change?: string; squash?: boolean; choose?: Choose } = {}): Promise<string> {
    let args = change === 'default' ? ['--description', `By ${this.name}`] : [change];
    if (change !== 'default') await this.run('update', 'changelist', change, '--description', `By ${this.name}`);
    for (let tries = 0; ; tries++) {
      try {
        const { submission } = await this.run('submit', 'cl', ...args, ...(squash ? ['--squash'] : []));
        return submission.submittedChange;
      } catch (error) {
        if (tries > 2 || !(error as Error).message.includes('submit/3')) throw error;
        await this.resolve(choose);
        if (change === 'default') args = [(await this.pending()).at(-1).changelist.change];
        if (!(await this.open()).some((file) => file.change === args[0])) return '';
      }
    }
  }

  /** "Reclaim Storage". */
  async reclaim(): Promise<void> {
    await this.run('prune', 'cache');
    await this.run('prune', 'stages');
    await this.run('prune', 'unreferenced', '--mode', 'force');
  }
}

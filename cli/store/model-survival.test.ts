import assert from 'node:assert/strict';
import { chmodSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import { pick, seedChance, survivalTime, Workspace } from '../testing.ts';
import { diskPath } from '../disk-names.ts';
import { statsAt } from './disk/files.ts';
import { Bit, modifiedBits, stagedModifiedBits } from './scan/status-bits.ts';
import { savedFiles } from './testing.ts';

/** What stands at each path: "f" a file, "x" one that can be run, "l" a link, then the content. */
type Files = Map<string, string>;

const paths = ['a', 'a/b', 'a/c', 'a.txt', 'd/e/f', 'd/e/g', 'd/h', 'é "x"\n', 'k', 'k/l', 'n.tmp', 'd/n.tmp'];
const isIgnored = (path: string): boolean => /\.tmp(\/|$)/.test(path);
const isWithin = (path: string, folder: string): boolean => !folder || path === folder || path.startsWith(`${folder}/`);
const sorted = (files: Files): [string, string][] => [...files].sort(([a], [b]) => (a < b ? -1 : 1));

/** Puts something at a path, where nothing above or below it can stay; or takes away what is there. */
function put(files: Files, path: string, content: string | undefined): void {
  files.delete(path);
  if (content === undefined) return;
  for (const other of files.keys()) if (isWithin(other, path) || isWithin(path, other)) files.delete(other);
  files.set(path, content);
}

function plain(files: Record<string, string>): Files {
  const plainer = Object.entries(files).map(([key, text]): [string, string] => {
    if (key.endsWith('*')) return [key.slice(0, -1), `x${text}`];
    return [key, text.startsWith('-> ') ? `l${text.slice(3)}` : `f${text}`];
  });
  return new Map(plainer);
}

/** What has become of a file on the way from one state to the next. */
const change = (from: string | undefined, to: string | undefined): string =>
  from === to ? '' : from === undefined ? 'new' : to === undefined ? 'gone' : 'changed';

/** A simple model of the store, to compare it with. */
class Model {
  readonly versions = new Map<string, Files>();
  readonly workspace: Workspace;
  head: Files = new Map();
  stage: Files = new Map();

  constructor(workspace: Workspace) {
    this.workspace = workspace;
  }

  get files(): Files {
    return plain(this.workspace.files());
  }

  /** The head is another version now; what was staged stays so. */
  goTo(hash: string, keepsStage: boolean): void {
    const isStaged = keepsStage && change(JSON.stringify(sorted(this.stage)), JSON.stringify(sorted(this.head)));
    this.head = new Map(this.versions.get(hash));
    if (!isStaged) this.stage = new Map(this.head);
  }

  async check(): Promise<void> {
    const { files, head, stage } = this;
    const expected: [string, string][] = [];
    for (const path of new Set([...files.keys(), ...head.keys(), ...stage.keys()])) {
      const what = [change(head.get(path), stage.get(path)), change(stage.get(path), files.get(path))].join(' then ');
      if (what !== ' then ' && !isIgnored(path)) expected.push([path, what]);
    }
    const found = Object.entries(await this.workspace.status()).filter(([, bits]) => bits !== Bit.ignored);
    const said = found.map(([path, bits]): [string, string] => {
      const staged = { [Bit.stageAdded]: 'new', [Bit.stageDeleted]: 'gone', [stagedModifiedBits]: 'changed' };
      const working = { [Bit.added]: 'new', [Bit.deleted]: 'gone', [modifiedBits]: 'changed' };
      const word = (words: object): string => Object.entries(words).find(([bit]) => Number(bit) & bits)?.[1] ?? '';
      return [path, `${word(staged)} then ${word(working)}`];
    });
    assert.deepEqual(sorted(new Map(said)), sorted(new Map(expected)));
    if (!this.versions.size) return;
    const hash = pick([...this.versions.keys()]);
    assert.deepEqual(sorted(plain(savedFiles(this.workspace, hash))), sorted(this.versions.get(hash)!));
  }
}

/** Changes a file as people and programs do. */
function edit({ root }: Workspace): void {
  const path = pick(paths);
  const place = join(root, path);
  const remove = (): void => {
    if (statsAt(place)) rmSync(place, { recursive: true });
  };
  const clear = (): void => {
    for (let at = dirname(path); at !== '.'; at = dirname(at))
      if (statsAt(join(root, at))?.isDirectory() === false) rmSync(join(root, at));
    mkdirSync(dirname(place), { recursive: true });
    remove();
  };
  const text = pick(['', 'one', 'two', `${Math.random()}`, 'long '.repeat(1000)]);
  pick([
    () => (clear(), writeFileSync(place, text)),
    () => (clear(), writeFileSync(place, text)),
    () => (clear(), symlinkSync(pick(paths), place)),
    () => (clear(), mkdirSync(join(place, 'empty'), { recursive: true })),
    remove,
    () => statsAt(diskPath(root, path))?.isFile() && chmodSync(place, pick([0o644, 0o755])),
    () => {
      const from = join(root, pick(paths));
      if (!statsAt(from) || isWithin(place, from) || isWithin(from, place)) return;
      clear();
      if (statsAt(from)) renameSync(from, place);
    },
  ])();
}

async function stage(model: Model, ...chosen: string[]): Promise<void> {
  await model.workspace.run('stage', '--', ...chosen.map((path) => path || '.'));
  const { files, stage: staged } = model;
  const isChosen = (path: string): boolean => !isIgnored(path) && chosen.some((each) => isWithin(path, each));
  for (const path of staged.keys()) if (isChosen(path) && !files.has(path)) staged.delete(path);
  for (const [path, content] of files) if (isChosen(path) && staged.get(path) !== content) put(staged, path, content);
}

const steps: Record<string, (model: Model) => Promise<unknown>> = {
  stageAll: (model) => stage(model, ''),
  stageSome: (model) => stage(model, pick(paths), pick(paths)),
  async unstage(model) {
    const chosen = pick(paths);
    await model.workspace.run('unstage', '--', chosen);
    const { head, stage: staged } = model;
    for (const path of staged.keys()) if (isWithin(path, chosen) && !head.has(path)) staged.delete(path);
    for (const [path, content] of head)
      if (isWithin(path, chosen) && staged.get(path) !== content) put(staged, path, content);
  },
  async restoreItem(model) {
    const chosen = pick(paths);
    const before = model.files;
    const failure = await model.workspace.failure('restore', 'item', 'HEAD', chosen);
    const items = [...model.head].filter(([path]) => isWithin(path, chosen));
    assert.match(failure, items.length ? /^$|in the way/ : /^files\/1|^versions\/2/);
    if (!failure)
      for (const [path, content] of items) {
        put(before, path, content);
        put(model.stage, path, content);
      }
    assert.deepEqual(sorted(model.files), sorted(before));
  },
  async save(model) {
    const reply = await model.workspace.run('create', 'version', '--description', 'x', '--allow-empty-stage');
    model.versions.set(reply.version.hash, new Map(model.stage));
    model.head = new Map(model.stage);
  },
  async restore(model) {
    if (!model.versions.size) return;
    const [hash, wanted] = pick([...model.versions]);
    const mode = pick(['safe', 'hard', 'keep-new']);
    const before = model.files;
    const failure = await model.workspace.failure('restore', 'version', hash, `--mode=${mode}`);
    const after = model.files;
    if (failure) {
      assert.match(failure, mode === 'safe' ? /^versions\/1|in the way/ : /in the way/);
      assert.deepEqual(sorted(after), sorted(before));
      return;
    }
    const expected = new Map(wanted);
    for (const [path, content] of before)
      if (isIgnored(path) || (mode === 'keep-new' && !model.head.has(path))) expected.set(path, content);
    assert.deepEqual(sorted(after), sorted(expected));
    model.goTo(hash, false);
  },
  async remove(model) {
    if (model.versions.size < 4) return;
    const hash = pick([...model.versions.keys()]);
    await model.workspace.run('remove', 'version', hash);
    model.versions.delete(hash);
    const { head } = await model.workspace.run('list', 'versions');
    model.goTo(head?.hash ?? '', true);
  },
  async squash(model) {
    if (model.versions.size < 6) return;
    const [hash, files] = pick([...model.versions]);
    await model.workspace.run('squash', hash);
    model.versions.clear();
    model.versions.set(hash, files);
    model.goTo(hash, true);
  },
  prune: ({ workspace }) => workspace.run('prune', 'unreferenced', '--mode', 'force'),
  async forget({ workspace }) {
    rmSync(join(workspace.root, '.orvik/cache'), { recursive: true, force: true });
  },
};

test('whatever is done in whatever order, the store knows what it should', async (context) => {
  const seed = seedChance();
  const done: string[] = [];
  let count = 0;
  try {
    for (const end = Date.now() + survivalTime; Date.now() < end;) {
      using workspace = await Workspace.make();
      workspace.write({ '.xqignore': '*.tmp\n' });
      const model = new Model(workspace);
      await steps['stageAll']!(model);
      await steps['save']!(model);
      done.length = 0;
      for (let round = 0; round < 60 && Date.now() < end; round++, count++) {
        for (let i = pick([0, 1, 1, 3]); i; i--) edit(workspace);
        const step = pick([
          'stageAll',
          'stageSome',
          'save',
          'save',
          'restore',
          'unstage',
          'restoreItem',
          'remove',
          'squash',
          'prune',
          'forget',
        ]);
        done.push(step);
        await steps[step]!(model);
        await model.check();
      }
    }
  } catch (error) {
    context.diagnostic(`ORVIK_SEED=${seed} brings this again; the last steps were ${done.join(', ')}`);
    throw error;
  }
  context.diagnostic(`${count} steps`);
});

import { IncludeTree, type IncludeChoice, type IncludeEntry } from './include-tree.ts';

const root: IncludeEntry[] = [
  { path: 'art', isDir: true },
  { path: 'docs/guide.md', isDir: false },
  { path: 'notes.txt', isDir: false },
];
const art: IncludeEntry[] = [
  { path: 'art/cat.png', isDir: false },
  { path: 'art/sea', isDir: true },
  { path: 'art/sea/boat.png', isDir: false },
];

/** Opens the dialog's tree at its root; `open` lists the folder "art" as well. */
function start(choice: IncludeChoice = {}, open = true) {
  const tree = new IncludeTree(choice);
  tree.load(root);
  const node = (path: string) => find(tree.tree, path)!;
  const openArt = () => tree.load(art, node('art'));
  if (open) openArt();
  const state = () =>
    Object.fromEntries(walk(tree.tree).map((n) => [n.path, n.checked ? 'x' : n.indeterminate ? '-' : ' ']));
  return { tree, node, state, openArt };
}
type Node = IncludeTree['tree'][number];
const walk = (nodes: Node[]): Node[] => nodes.flatMap((node) => [node, ...walk(node.children)]);
const find = (nodes: Node[], path: string) => walk(nodes).find((node) => node.path === path);

it('builds folders from the paths below them, listed or not', () => {
  const { tree, node } = start();
  expect(tree.tree.map(({ name, isDir }) => [name, isDir])).toEqual([
    ['art', true],
    ['docs', true],
    ['notes.txt', false],
  ]);
  expect(node('art').children.map(({ name }) => name)).toEqual(['cat.png', 'sea']);
  expect(node('art/sea').children.map(({ path, isDir }) => [path, isDir])).toEqual([['art/sea/boat.png', false]]);
  expect(tree.rows()).toHaveLength(3);
  node('art').expanded = true;
  expect(tree.rows().map((row) => `${row.level} ${row.node.name}`)).toEqual([
    '0 art',
    '1 cat.png',
    '1 sea',
    '0 docs',
    '0 notes.txt',
  ]);
});

it.each<{ choice: IncludeChoice; shows: Record<string, string> }>([
  {
    choice: {},
    shows: { art: ' ', 'art/cat.png': ' ', 'art/sea': ' ', 'art/sea/boat.png': ' ', docs: ' ', 'notes.txt': ' ' },
  },
  {
    choice: { activePathspecsOne: ['.'], excludePathspecsOne: ['art'] },
    shows: { art: 'x', 'art/cat.png': 'x', 'art/sea': 'x', 'art/sea/boat.png': 'x', docs: 'x', 'notes.txt': 'x' },
  },
  {
    choice: { activePathspecsOne: ['art/cat.png'] },
    shows: { art: '-', 'art/cat.png': 'x', 'art/sea': ' ', 'art/sea/boat.png': ' ', docs: ' ', 'notes.txt': ' ' },
  },
  {
    choice: { activePathspecsGlob: ['art/sea/**'], activePathspecsOne: ['notes.txt'] },
    shows: { art: '-', 'art/cat.png': ' ', 'art/sea': 'x', 'art/sea/boat.png': 'x', docs: ' ', 'notes.txt': 'x' },
  },
])('starts from $choice', ({ choice, shows }) => {
  expect(start(choice).state()).toEqual(shows);
});

it('leaves an excluded folder unchecked even when something below it was chosen', () => {
  const { state, tree } = start({ activePathspecsOne: ['art/cat.png'], excludePathspecsGlob: ['art/**'] }, false);
  expect(state()['art']).toBe(' ');
  expect(tree.pathspecsOne()).toEqual([]);
});

it('answers a partly chosen folder one entry at a time, and a whole one as one', () => {
  const { tree, node, state } = start();
  tree.check(node('art'), true);
  tree.check(node('notes.txt'), true);
  expect(tree.pathspecsOne()).toEqual(['art', 'notes.txt']);
  expect(tree.pathspecsGlob()).toEqual(['art/**', 'notes.txt']);

  tree.check(node('art/cat.png'), false);
  expect(state()).toMatchObject({ art: '-', 'art/sea': 'x' });
  expect(tree.pathspecsOne()).toEqual(['art/sea', 'notes.txt']);

  tree.check(node('art'), true);
  tree.check(node('docs'), true);
  expect(tree.pathspecsOne()).toEqual(['.']);
  expect(tree.pathspecsGlob()).toEqual(['art/**', 'docs/**', 'notes.txt']);
});

it('keeps what was chosen below a folder that was never opened', () => {
  const choice = {
    activePathspecsGlob: ['art/sea/**'],
    activePathspecsOne: ['art/sea', 'art/cat.png', 'art/old/a.png'],
  };
  const { tree, openArt } = start({ ...choice, excludePathspecsOne: ['art/old'] }, false);
  expect(tree.pathspecsOne()).toEqual(['art/sea', 'art/cat.png']);
  openArt();
  expect(tree.pathspecsOne()).toEqual(['art']);
});

it('forgets the first choice when all is cleared, also for folders opened later', () => {
  const { tree, state, openArt } = start({ activePathspecsOne: ['.', 'art/cat.png'] }, false);
  tree.clear();
  openArt();
  expect(Object.values(state()).join('')).toBe('      ');
});

describe('where something is left out of what is tracked', () => {
  const choice = { activePathspecsOne: ['.', ':!art/sea', ':!old', 'old/keep.png'] };

  it.each([false, true])('changes nothing by itself (opened: %s)', (open) => {
    const { state, tree } = start(choice, open);
    expect(state()).toMatchObject({ art: '-', docs: 'x', 'notes.txt': 'x' });
    if (open) expect(state()).toMatchObject({ 'art/cat.png': 'x', 'art/sea': ' ', 'art/sea/boat.png': ' ' });
    expect(tree.pathspecsOne()).toEqual(choice.activePathspecsOne);
  });

  it('leaves it out until somebody ticks it', () => {
    const { node, tree } = start(choice);
    tree.check(node('notes.txt'), false);
    expect(tree.pathspecsOne()).toEqual(['art', ':!art/sea', 'docs', ':!old', 'old/keep.png']);
    tree.check(node('art/cat.png'), false);
    expect(tree.pathspecsOne()).toEqual(['docs', ':!old', 'old/keep.png']);
    for (const path of ['art/cat.png', 'art/sea', 'notes.txt']) tree.check(node(path), true);
    expect(tree.pathspecsOne()).toEqual(['.', ':!old', 'old/keep.png', 'art/cat.png', 'art/sea', 'notes.txt']);
  });

  it('takes in a file of a folder that is left out', () => {
    const { node, tree } = start(choice);
    tree.check(node('art/sea/boat.png'), true);
    expect(tree.pathspecsOne()).toEqual([...choice.activePathspecsOne, 'art/sea/boat.png']);
  });
});

it('keeps what is tracked but not listed, as it is ignored or missing at the moment', () => {
  const { node, tree } = start({ activePathspecsOne: ['art/gone.png', 'renders', 'notes.txt'] });
  tree.check(node('docs'), true);
  expect(tree.pathspecsOne()).toEqual(['art/gone.png', 'docs', 'notes.txt', 'renders']);
  tree.check(node('art'), false);
  expect(tree.pathspecsOne()).toEqual(['docs', 'notes.txt', 'renders']);
});

it.each([['.'], ['art/cat.png', 'notes.txt']])(
  'leaves a folder unchecked that is opened after that (%s)',
  (...paths) => {
    const { node, openArt, state, tree } = start({ activePathspecsOne: paths }, false);
    tree.check(node('art'), false);
    openArt();
    expect(state()).toMatchObject({ art: ' ', 'art/cat.png': ' ', 'notes.txt': 'x' });
  },
);

it('does not choose an empty folder by opening it', () => {
  const { tree, node, state } = start({}, false);
  tree.load([], node('art'));
  expect(state()['art']).toBe(' ');
});

it('changes nothing of the first choice when the workspace could not be listed', () => {
  const tree = new IncludeTree({ activePathspecsGlob: ['art/**'], activePathspecsOne: ['notes.txt'] });
  tree.load([]);
  tree.rootIsUnknown = true;
  expect(tree.pathspecsOne()).toEqual(['art', 'notes.txt']);
  expect(tree.pathspecsGlob()).toEqual(['art/**', 'notes.txt']);
  tree.clear();
  expect(tree.pathspecsOne()).toEqual([]);
});

/** One file or folder below the workspace root, as a listing gives it. */
export interface IncludeEntry {
  /** Relative to the workspace root, segments joined by "/". */
  path: string;
  isDir: boolean;
}

/**
 * Paths that start selected or unselected; each may end in "/**". ":!art/cache" among the selected ones leaves that
 * folder out of what is selected around it.
 */
export interface IncludeChoice {
  activePathspecsGlob?: readonly string[];
  activePathspecsOne?: readonly string[];
  excludePathspecsGlob?: readonly string[];
  excludePathspecsOne?: readonly string[];
}

export interface IncludeTreeNode {
  readonly name: string;
  readonly path: string;
  isDir: boolean;
  readonly parent: IncludeTreeNode | undefined;
  children: IncludeTreeNode[];
  checked: boolean;
  /** Some of what lies below is checked; never together with `checked`. */
  indeterminate: boolean;
  /** All of it is chosen but for what was left out from the start. */
  isWhole: boolean;
  expanded: boolean;
  hasLoadedChildren: boolean;
  isLoading: boolean;
}

export interface IncludeRow {
  node: IncludeTreeNode;
  level: number;
}

const EXCEPT = ':!';

const withoutGlob = (path: string) => path.replace(/\/\*\*$/, '');
/** The path that a choice is about. */
const placeOf = (choice: string) => withoutGlob(choice.startsWith(EXCEPT) ? choice.slice(EXCEPT.length) : choice);

/** Every folder that has one of these paths below it. */
function foldersOf(paths: Iterable<string>): Set<string> {
  const folders = new Set<string>();
  for (const path of paths)
    for (let end = path.lastIndexOf('/'); end > 0; end = path.lastIndexOf('/', end - 1))
      folders.add(path.slice(0, end));
  return folders;
}

function newNode(name: string, isDir: boolean, parent?: IncludeTreeNode): IncludeTreeNode {
  const path = parent ? `${parent.path}/${name}` : name;
  const checks = { checked: false, indeterminate: false, isWhole: false };
  const state = { ...checks, expanded: false, hasLoadedChildren: false, isLoading: false };
  return { name, path, isDir, parent, children: [], ...state };
}

/** The tree of a workspace, loaded one folder at a time, with a check state for each entry. */
export class IncludeTree {
  tree: IncludeTreeNode[] = [];
  /** The workspace could not be listed: then accepting changes nothing of what was chosen before. */
  rootIsUnknown = false;
  /** The paths that start selected, as they were given, and with what was ticked since. */
  private chosen: string[] = [];
  private readonly excluded: Set<string>;
  // The same as `chosen`, to be looked up.
  private included = new Set<string>();
  private leftOut = new Set<string>();
  private foldersOfIncluded = new Set<string>();
  private foldersOfLeftOut = new Set<string>();

  constructor(choice: IncludeChoice) {
    this.choose([...(choice.activePathspecsGlob ?? []), ...(choice.activePathspecsOne ?? [])]);
    const excluded = [...(choice.excludePathspecsGlob ?? []), ...(choice.excludePathspecsOne ?? [])];
    this.excluded = new Set(excluded.map(withoutGlob));
  }

  private get selectsAll(): boolean {
    return this.included.has('.');
  }

  private choose(paths: string[]): void {
    this.chosen = paths;
    const isLeftOut = (path: string) => path.startsWith(EXCEPT);
    this.leftOut = new Set(paths.filter(isLeftOut).map(placeOf));
    this.included = new Set(paths.filter((path) => !isLeftOut(path)).map(placeOf));
    this.foldersOfLeftOut = foldersOf(this.leftOut);
    this.foldersOfIncluded = foldersOf(this.included);
  }

  /** Takes the listing of a folder, or of the workspace root when none is given. */
  load(entries: readonly IncludeEntry[], parent?: IncludeTreeNode): void {
    const known = new Map<string, IncludeTreeNode>();
    const top: IncludeTreeNode[] = [];
    for (const { path, isDir } of entries) {
      const below = parent && path.startsWith(`${parent.path}/`) ? path.slice(parent.path.length + 1) : path;
      const names = below.split('/').filter(Boolean);
      let above = parent;
      // The top level shows first segments only: what lies below is listed when its folder opens.
      for (const [index, name] of (parent ? names : names.slice(0, 1)).entries()) {
        const inner = index < names.length - 1;
        const siblings = above === parent ? top : above!.children;
        const key = above ? `${above.path}/${name}` : name;
        let node = known.get(key);
        if (node) node.isDir ||= inner || isDir;
        else {
          node = newNode(name, inner || isDir, above);
          known.set(key, node);
          siblings.push(node);
        }
        above = node;
      }
    }
    if (parent) {
      parent.children = top;
      parent.hasLoadedChildren = true;
    } else this.tree = top;
    this.applyChecksToNewNodes(top);
    this.updateParents(parent);
  }

  check(node: IncludeTreeNode, checked: boolean): void {
    setAll([node], checked);
    // What was chosen there before counts no more, also for what has yet to be loaded.
    const others = this.chosen.filter((path) => !`${placeOf(path)}/`.startsWith(`${node.path}/`));
    this.choose(checked ? [...others, node.path] : others);
    if (!checked) for (let at = node.parent; at && !this.leftOut.has(at.path); at = at.parent) at.isWhole = false;
    this.updateParents(node.parent);
  }

  /** Unchecks everything, also what has yet to be loaded. */
  clear(): void {
    setAll(this.tree, false);
    this.choose([]);
    this.excluded.clear();
  }

  rows(): IncludeRow[] {
    const rows: IncludeRow[] = [];
    const add = (nodes: readonly IncludeTreeNode[], level: number) => {
      for (const node of nodes) {
        rows.push({ node, level });
        if (node.expanded) add(node.children, level + 1);
      }
    };
    add(this.tree, 0);
    return rows;
  }

  /** The chosen paths; the one path "." stands for the whole workspace. */
  pathspecsOne(): string[] {
    const { tree, leftOut, chosen, rootIsUnknown } = this;
    const isWhole = this.selectsAll && tree.every((node) => node.checked || node.isWhole || leftOut.has(node.path));
    if (rootIsUnknown || (isWhole && leftOut.size)) return [...new Set(chosen.map(withoutGlob))];
    if (tree.every((node) => node.checked)) return ['.'];
    return [...new Set(this.pathspecsGlob().map(withoutGlob))];
  }

  /** The chosen paths, each folder with all that lies below it. */
  pathspecsGlob(): string[] {
    return this.rootIsUnknown ? this.chosen : this.collect(this.tree, '');
  }

  private collect(nodes: readonly IncludeTreeNode[], folder: string): string[] {
    const names = new Set(nodes.map(({ name }) => name));
    // What is ignored or missing at the moment isn't listed. Accepting would drop it unseen.
    const unlisted = this.chosenBelow(folder).filter(
      (path) => !names.has(placeOf(path).slice(folder.length).split('/')[0]!),
    );
    const listed = nodes.flatMap((node) => {
      const below = `${node.path}/`;
      if (node.checked || node.isWhole)
        return [node.isDir ? `${below}**` : node.path, ...(node.isWhole ? this.chosenBelow(below) : [])];
      // The same holds for a folder that nobody has opened.
      return node.indeterminate && !node.children.length ? this.chosenBelow(below) : this.collect(node.children, below);
    });
    return [...listed, ...unlisted];
  }

  private chosenBelow(folder: string): string[] {
    return this.chosen.filter(
      (path) => placeOf(path).startsWith(folder) && path !== '.' && !this.isExcluded(placeOf(path)),
    );
  }

  private isExcluded(path: string): boolean {
    for (let end = path.length; end > 0; end = path.lastIndexOf('/', end - 1))
      if (this.excluded.has(path.slice(0, end))) return true;
    return false;
  }

  private applyChecksToNewNodes(nodes: readonly IncludeTreeNode[]): void {
    const apply = (node: IncludeTreeNode): void => {
      const { parent, path } = node;
      if (parent?.checked) return setAll([node], true);
      const liesInChosen = parent ? parent.isWhole : this.selectsAll;
      const isExcluded = !liesInChosen && this.excluded.has(path);
      const isChosen = !isExcluded && !this.leftOut.has(path) && (liesInChosen || this.included.has(path));
      node.isWhole = isChosen && this.foldersOfLeftOut.has(path);
      node.checked = isChosen && !node.isWhole;
      node.indeterminate = node.isWhole || (!isChosen && !isExcluded && this.foldersOfIncluded.has(path));
      node.children.forEach(apply);
    };
    nodes.forEach(apply);
  }

  private updateParents(node: IncludeTreeNode | undefined): void {
    for (let at = node; at; at = at.parent) {
      // A folder without entries keeps its own state: opening it must not choose it.
      if (!at.hasLoadedChildren || !at.children.length) continue;
      at.isWhole &&= this.foldersOfLeftOut.has(at.path);
      at.checked = !at.isWhole && at.children.every((child) => child.checked);
      at.indeterminate =
        !at.checked && (at.isWhole || at.children.some((child) => child.checked || child.indeterminate));
    }
  }
}

function setAll(nodes: readonly IncludeTreeNode[], checked: boolean): void {
  for (const node of nodes) {
    node.checked = checked;
    node.indeterminate = false;
    node.isWhole = false;
    setAll(node.children, checked);
  }
}

/** One file or folder below the workspace root, as a listing gives it. */
export interface IncludeEntry {
  /** Relative to the workspace root, segments joined by "/". */
  path: string;
  isDir: boolean;
}

/** Paths that start selected or unselected; each may end in "/**". */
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
  expanded: boolean;
  hasLoadedChildren: boolean;
  isLoading: boolean;
}

export interface IncludeRow {
  node: IncludeTreeNode;
  level: number;
}

const withoutGlob = (path: string) => path.replace(/\/\*\*$/, '');

function newNode(name: string, isDir: boolean, parent?: IncludeTreeNode): IncludeTreeNode {
  const path = parent ? `${parent.path}/${name}` : name;
  const state = { checked: false, indeterminate: false, expanded: false, hasLoadedChildren: false, isLoading: false };
  return { name, path, isDir, parent, children: [], ...state };
}

/** The tree of a workspace, loaded one folder at a time, with a check state for each entry. */
export class IncludeTree {
  tree: IncludeTreeNode[] = [];
  /** The workspace could not be listed: then accepting changes nothing of what was chosen before. */
  rootIsUnknown = false;
  private selectAll: boolean;
  /** The paths that start selected, as they were given. */
  private chosen: string[];
  private readonly included: Set<string>;
  private readonly excluded: Set<string>;
  /** Every folder that has an included path below it. */
  private readonly partly = new Set<string>();

  constructor(choice: IncludeChoice) {
    this.selectAll = choice.activePathspecsOne?.includes('.') ?? false;
    this.chosen = [...(choice.activePathspecsGlob ?? []), ...(choice.activePathspecsOne ?? [])];
    this.included = new Set(this.chosen.map(withoutGlob));
    const excluded = [...(choice.excludePathspecsGlob ?? []), ...(choice.excludePathspecsOne ?? [])];
    this.excluded = new Set(excluded.map(withoutGlob));
    for (const path of this.included)
      for (let end = path.lastIndexOf('/'); end > 0; end = path.lastIndexOf('/', end - 1))
        this.partly.add(path.slice(0, end));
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
    this.updateParents(node.parent);
  }

  /** Unchecks everything, also what has yet to be loaded. */
  clear(): void {
    setAll(this.tree, false);
    this.selectAll = false;
    this.chosen = [];
    for (const paths of [this.included, this.excluded, this.partly]) paths.clear();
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
    if (this.rootIsUnknown) return [...new Set(this.chosen.map(withoutGlob))];
    if (this.tree.every((node) => node.checked)) return ['.'];
    return [...new Set(this.pathspecsGlob().map(withoutGlob))];
  }

  /** The chosen paths, each folder with all that lies below it. */
  pathspecsGlob(): string[] {
    return this.rootIsUnknown ? this.chosen : this.collect(this.tree);
  }

  private collect(nodes: readonly IncludeTreeNode[]): string[] {
    return nodes.flatMap((node) => {
      if (node.checked) return [node.isDir ? `${node.path}/**` : node.path];
      // A folder that nobody opened keeps what was chosen below it, or accepting would drop those paths unseen.
      if (node.indeterminate && !node.children.length)
        return this.chosen.filter((path) => path.startsWith(`${node.path}/`) && !this.isExcluded(withoutGlob(path)));
      return this.collect(node.children);
    });
  }

  private isExcluded(path: string): boolean {
    for (let end = path.length; end > 0; end = path.lastIndexOf('/', end - 1))
      if (this.excluded.has(path.slice(0, end))) return true;
    return false;
  }

  private applyChecksToNewNodes(nodes: readonly IncludeTreeNode[]): void {
    const apply = (node: IncludeTreeNode): void => {
      if (this.selectAll || node.parent?.checked) return setAll([node], true);
      const excluded = this.excluded.has(node.path);
      node.checked = !excluded && this.included.has(node.path);
      node.indeterminate = !excluded && !node.checked && this.partly.has(node.path);
      node.children.forEach(apply);
    };
    nodes.forEach(apply);
  }

  private updateParents(node: IncludeTreeNode | undefined): void {
    for (let at = node; at; at = at.parent) {
      // A folder without entries keeps its own state: opening it must not choose it.
      if (!at.hasLoadedChildren || !at.children.length) continue;
      at.checked = at.children.every((child) => child.checked);
      at.indeterminate = !at.checked && at.children.some((child) => child.checked || child.indeterminate);
    }
  }
}

function setAll(nodes: readonly IncludeTreeNode[], checked: boolean): void {
  for (const node of nodes) {
    node.checked = checked;
    node.indeterminate = false;
    setAll(node.children, checked);
  }
}

/** Where something stands from left to right. One column takes one card. */
export type Column = number;

export interface TreeNode {
  key: string;
  row: number;
  /** Its children one row higher. */
  above: TreeNode[];
  /** Its children one row lower. */
  below: TreeNode[];
}

/** Children beside each other, with the middle of the first and the last one as their centre. */
interface Group {
  width: number;
  members: { node: Measured; offset: Column }[];
}

/** A node and how much room it needs with all that hangs on it. */
interface Measured {
  key: string;
  row: number;
  width: number;
  /** The ones above first; none is empty. */
  groups: Group[];
}

interface Span {
  row: number;
  left: Column;
  right: Column;
}

/** Spreads trees side by side, with parents over the middle of their children, so that no two nodes overlap. */
export function placeInColumns(roots: readonly TreeNode[]): { columns: ReadonlyMap<string, Column>; count: number } {
  const measured = roots.map(measure);
  const { centres, width } = lineUp(measured);
  const columns = shiftApart(measured.map((root, place) => ({ node: root, centre: centres[place]!, shift: 0 })));
  const rightmost = Math.max(width, ...[...columns.values()].map((column) => column + 1));
  return { columns, count: Math.max(1, Math.ceil(rightmost)) };
}

function measure({ key, row, above, below }: TreeNode): Measured {
  const groups = [above, below].filter((children) => children.length).map((children) => groupOf(children.map(measure)));
  return { key, row, groups, width: Math.max(1, ...groups.map((group) => group.width)) };
}

function groupOf(nodes: Measured[]): Group {
  const { centres, width } = lineUp(nodes);
  const middle = (centres[0]! + centres.at(-1)!) / 2;
  return { width, members: nodes.map((node, place) => ({ node, offset: centres[place]! - middle })) };
}

/** Puts subtrees beside each other. Wide ones keep a column's distance. */
function lineUp(nodes: readonly Measured[]): { centres: Column[]; width: number } {
  let position = 0;
  const centres = nodes.map((node, place) => {
    const before = nodes[place - 1];
    if (before && (before.width > 1 || node.width > 1)) position++;
    position += node.width;
    return position - node.width / 2;
  });
  return { centres, width: position };
}

interface Placed {
  node: Measured;
  centre: Column;
  shift: Column;
}

/** Moves nodes to the right, with all that hangs on them, as long as anything stands where they or their children go. */
function shiftApart(queue: Placed[]): Map<string, Column> {
  const taken: Span[] = [];
  const columns = new Map<string, Column>();
  for (const { node, centre, shift: inherited } of queue) {
    const own = spanOf(node.row, centre, centre);
    const groups = node.groups.map(({ members }) => members.map((member) => centre + member.offset));
    const footprint = [
      own,
      ...groups.map((at, place) => spanOf(node.groups[place]!.members[0]!.node.row, at[0]!, at.at(-1)!)),
    ];
    const shift = shiftPast(footprint, taken, inherited);
    columns.set(node.key, own.left + shift);
    taken.push({ ...own, left: own.left + shift, right: own.right + shift });
    for (const { members } of node.groups)
      queue.push(...members.map((member) => ({ node: member.node, centre: centre + member.offset, shift })));
  }
  return columns;
}

const spanOf = (row: number, first: Column, last: Column): Span => ({ row, left: first - 0.5, right: last + 0.5 });

function shiftPast(footprint: readonly Span[], taken: readonly Span[], from: Column): Column {
  let shift = from;
  for (let before = NaN; before !== shift;) {
    before = shift;
    for (const span of footprint)
      for (const other of taken)
        if (other.row === span.row && span.left + shift < other.right && other.left < span.right + shift)
          shift = other.right - span.left;
  }
  return shift;
}

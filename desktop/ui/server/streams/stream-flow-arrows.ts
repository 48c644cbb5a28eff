import type { StreamFlow, StreamFlows } from './stream-flow-rules.ts';
import {
  STREAM_NODE_HEIGHT,
  STREAM_NODE_WIDTH,
  type StreamGraphLayout,
  type StreamGraphLink,
  type StreamGraphNode,
} from './stream-graph-layout.ts';

/** One direction of a link, as it is drawn. */
export interface FlowArrow {
  key: string;
  parent: string;
  child: string;
  flow: StreamFlow;
  /** The curve, for an SVG path. */
  path: string;
  /** The middle of the curve. */
  midX: number;
  midY: number;
  pointsDown: boolean;
}

type FlowsByStream = ReadonlyMap<string, StreamFlows>;

/** How far each of a link's two arrows keeps from the middle of the cards. */
const SIDE_STEP = 16;
/** Room for the heads, which differ in size. */
const HEAD_OF_WAITING = 8;
const HEAD = 7;

/** Two arrows for each link whose child has flows: from the parent, then to it. */
export const buildFlowArrows = (
  { links }: StreamGraphLayout,
  flows: FlowsByStream,
  nodeHeight = STREAM_NODE_HEIGHT,
): FlowArrow[] =>
  links.flatMap((link) => {
    const both = flows.get(link.child.stream);
    return both ? [both.fromParent, both.toParent].map((flow) => arrowOf(link, flow, nodeHeight)) : [];
  });

export const linksWithoutFlows = ({ links }: StreamGraphLayout, flows: FlowsByStream): StreamGraphLink[] =>
  links.filter(({ child }) => !flows.has(child.stream));

function arrowOf({ parent, child }: StreamGraphLink, flow: StreamFlow, nodeHeight: number): FlowArrow {
  const childIsBelow = child.y > parent.y;
  const pointsDown = flow.fromParent === childIsBelow;
  const side = pointsDown ? -SIDE_STEP : SIDE_STEP;
  const x = (node: StreamGraphNode): number => node.x + STREAM_NODE_WIDTH / 2 + side;
  const atParent = { x: x(parent), y: childIsBelow ? parent.y + nodeHeight : parent.y };
  const atChild = { x: x(child), y: childIsBelow ? child.y : child.y + nodeHeight };
  const [start, tip] = flow.fromParent ? [atParent, atChild] : [atChild, atParent];

  const head = flow.allowed && flow.available ? HEAD_OF_WAITING : HEAD;
  const end = { x: tip.x, y: pointsDown ? tip.y - head : tip.y + head };
  const midY = (start.y + end.y) / 2;
  return {
    key: `${parent.stream}->${child.stream}:${flow.fromParent ? 'fromParent' : 'toParent'}`,
    parent: parent.stream,
    child: child.stream,
    flow,
    path: `M${start.x},${start.y} C${start.x},${midY} ${end.x},${midY} ${end.x},${end.y}`,
    midX: (start.x + end.x) / 2,
    midY,
    pointsDown,
  };
}

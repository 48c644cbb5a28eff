import { type ProtoGraphNode, ProtoGraphStructure } from '../../desktop/ui/schema/index.ts';
import { Failure } from '../failure.ts';
import { mainId, openStore, readState, type Experiment, type Reference, type State } from './state.ts';
import { RecordWriter } from './record-writer.ts';
import { activeExperiment, findVersion, primaryName, referencesOf, timelineIn } from './timeline.ts';
import type { VersionRows } from './version-rows.ts';

interface Measures {
  maxWidth: number;
  maxHeight: number;
  left: number;
  top: number;
  gapX: number;
  gapY: number;
  radius: number;
  line: number;
}

interface GraphInput {
  workdir: string;
  'max-w': string | undefined;
  'max-h': string | undefined;
  pl: string | undefined;
  pt: string | undefined;
  'gap-x': string | undefined;
  'gap-y': string | undefined;
  'node-radius': string | undefined;
  'line-width': string | undefined;
  from: string | undefined;
  'max-versions': string | undefined;
  'head-color': string | undefined;
  'track-colors': string | undefined;
  'track-specific-colors': string | undefined;
  theme: string | undefined;
  encode: string | undefined;
}

const mainColor = '#5f8fca';
/** For the lines beside the first one, in turn. */
const sideColors = ['#b39ddb', '#7fc8b8', '#ebbb4e', '#f29d62', '#f58a86', '#63cf8f'];

interface Colors {
  /** For the versions of each lane; further lanes begin again after the first one. */
  lanes: readonly string[];
  /** For the versions of a line, by its name. */
  lines: ReadonlyMap<string, string>;
  /** For the ring around the current version. */
  head: string;
}

/** A row of the timeline in the graph. */
interface Node {
  /** The version's row in the store. */
  version: number;
  reference: string;
  lane: number;
}

/** The nodes are written from the store's own bytes: there may be thousands. */
class GraphReply extends ProtoGraphStructure {
  private readonly records: Uint8Array;

  constructor(records: Uint8Array) {
    super();
    this.records = records;
  }

  override getNodesList(): ProtoGraphNode[] {
    return ProtoGraphStructure.deserializeBinary(this.records).getNodesList();
  }

  serializeParts(): Uint8Array[] {
    return [this.serializeBinary(), this.records];
  }
}

export function renderGraph(input: GraphInput): ProtoGraphStructure {
  const state = readState(openStore(input.workdir));
  const experiment = activeExperiment(state);
  const versions = state.versions.toRows();
  const all = placeNodes(versions, state, experiment);
  const from = input.from ? versions.get(findVersion(state, input.from).hash) : undefined;
  const newest = from === undefined ? 0 : all.findIndex(({ version }) => version === from);
  if (newest < 0) throw new Failure('refused', 'This version belongs to another experiment.');
  const nodes = all.slice(newest, newest + numberOf(input['max-versions'], all.length));
  if (!nodes.length) return new ProtoGraphStructure();
  const measures: Measures = {
    maxWidth: numberOf(input['max-w'], Infinity),
    maxHeight: numberOf(input['max-h'], Infinity),
    left: numberOf(input.pl, 16),
    top: numberOf(input.pt, 34),
    gapX: numberOf(input['gap-x'], 14),
    gapY: numberOf(input['gap-y'], 68),
    radius: numberOf(input['node-radius'], 8),
    line: numberOf(input['line-width'], 3),
  };
  const encoding = input.encode ?? 'svg:base64';
  if (encoding !== 'svg:base64' && encoding !== 'svg')
    throw new Failure('invalidArguments', `The graph can't be drawn as "${encoding}", only as svg or svg:base64.`);
  const own = colorOf(experiment);
  const lanes = input['track-colors']?.split(';').map(checkColor) ?? [
    own,
    ...sideColors.filter((each) => each !== own),
  ];
  const colors: Colors = {
    lanes,
    lines: colorsByName(input['track-specific-colors']),
    head: checkColor(input['head-color'] ?? (input.theme === 'light' ? 'black' : 'white')),
  };
  const picture = draw(versions, nodes, measures, versions.get(state.head.hash), colors);
  const reply = new GraphReply(nodeRecords(versions, nodes));
  reply.setEncoding(encoding);
  reply.setGraph(encoding === 'svg' ? picture : Buffer.from(picture).toString('base64'));
  reply.setHead(state.head.hash);
  reply.setRightmostlane(nodes.reduce((most, { lane }) => Math.max(most, lane), 0));
  return reply;
}

function nodeRecords(versions: VersionRows, nodes: readonly Node[]): Uint8Array {
  const writer = new RecordWriter(versions.bytes.length);
  nodes.forEach(({ version, reference, lane }, row) => {
    writer.begin(58);
    writer.text(10, reference);
    versions.writeHash(writer, 18, version);
    versions.writeParent(writer, 34, version);
    writer.number(48, lane);
    writer.number(56, row);
    writer.end();
  });
  return writer.finish();
}

function numberOf(text: string | undefined, usual: number): number {
  if (text === undefined) return usual;
  const value = Number(text);
  if (!Number.isFinite(value)) throw new Failure('invalidArguments', `"${text}" is no number.`);
  return value;
}

/** It stands in the drawing as it is. */
function checkColor(color: string): string {
  if (!/^#?\w+$/.test(color))
    throw new Failure('invalidArguments', `"${color}" is no colour: write "red" or "#ff0000".`);
  return color;
}

/** The colours of lines, from "main;red;other;blue". */
function colorsByName(text: string | undefined): Map<string, string> {
  const colors = new Map<string, string>();
  const parts = text?.split(';') ?? [];
  for (let at = 0; at < parts.length; at += 2) colors.set(parts[at]!, checkColor(parts[at + 1] ?? ''));
  return colors;
}

/** Versions that follow each other, with the rows that they take up. */
interface Line {
  name: string;
  rows: number[];
  /** The row of the version that it starts from. */
  end: number;
}

/** Sorts the versions into lines and gives each line a lane: the experiment's own line the first one. */
function placeNodes(versions: VersionRows, state: State, experiment: Experiment): Node[] {
  const order = timelineIn(versions, state, experiment);
  const primary = primaryName(experiment);
  const lines = linesOf(versions, order, primary, referencesOf(state, experiment.id));
  const nodes: Node[] = [];
  // Which lanes are taken, and which of them become free in each row. The first one is never given away.
  const taken = new Uint8Array(lines.length + 1).fill(1, 0, 1);
  const ending = new Map<number, number[]>();
  let row = 0;
  for (const { name, rows, end } of lines.sort((a, b) => a.rows[0]! - b.rows[0]!)) {
    for (; row <= rows[0]!; row++) for (const free of ending.get(row) ?? []) taken[free] = 0;
    const lane = name === primary ? 0 : taken.indexOf(0);
    if (lane) {
      taken[lane] = 1;
      const last = Math.max(end, row);
      ending.set(last, [...(ending.get(last) ?? []), lane]);
    }
    for (const each of rows) nodes[each] = { version: order[each]!, reference: name, lane };
  }
  return nodes;
}

/** Tells where versions stand in a list of them. */
function placesIn(
  versions: VersionRows,
  order: readonly number[],
): (version: number | undefined) => number | undefined {
  const places = new Int32Array(versions.count).fill(-1);
  order.forEach((version, place) => (places[version] = place));
  return (version) => (version === undefined || places[version] === -1 ? undefined : places[version]);
}

/** Each version belongs to the first line that reaches it: that of the experiment, then those of other references. */
function linesOf(
  versions: VersionRows,
  order: readonly number[],
  primary: string,
  references: readonly Reference[],
): Line[] {
  const rowOf = placesIn(versions, order);
  const placed = new Uint8Array(order.length);
  const lines: Line[] = [];
  const follow = (name: string, start: number | undefined): void => {
    const rows: number[] = [];
    let at = start;
    for (; at !== undefined && !placed[at]; at = rowOf(versions.before(order[at]!))) {
      rows.push(at);
      placed[at] = 1;
    }
    if (rows.length) lines.push({ name, rows, end: at ?? rows.at(-1)! });
  };
  references
    .map(({ name, hash }) => ({ name, row: rowOf(versions.get(hash)) }))
    .sort((a, b) => Number(b.name === primary) - Number(a.name === primary) || a.row! - b.row!)
    .forEach(({ name, row }) => follow(name, row));
  // Versions that no reference leads to any more hang together as well.
  for (let row = 0; row < order.length; row++) follow('', row);
  return lines;
}

/** An experiment may have a colour of its own, as in "(R=0.5:G=0:B=1:A=1)". */
function colorOf({ id, properties }: Experiment): string {
  const channels = /^\(R=([\d.]+):G=([\d.]+):B=([\d.]+):/.exec(new Map(properties).get('ue.color') ?? '');
  if (!channels) return id === mainId ? mainColor : sideColors[0]!;
  const hex = channels.slice(1).map((each) => Math.round(Math.min(Number(each) || 0, 1) * 255).toString(16));
  return `#${hex.map((each) => each.padStart(2, '0')).join('')}`;
}

/** So many rows share an element: a window stands still over thousands of them, and draws one for all again and again. */
const rowsTogether = 100;

function draw(
  versions: VersionRows,
  nodes: readonly Node[],
  measures: Measures,
  head: number | undefined,
  colors: Colors,
): string {
  const { maxWidth, maxHeight, left, top, gapX, gapY, radius, line } = measures;
  const rowOf = placesIn(
    versions,
    nodes.map(({ version }) => version),
  );
  const x = (row: number): number => left + nodes[row]!.lane * gapX;
  const y = (row: number): number => top + row * gapY;
  const [main = '', ...others] = colors.lanes;
  const color = ({ lane, reference }: Node): string =>
    colors.lines.get(reference) ?? (lane && others.length ? others[(lane - 1) % others.length]! : main);
  const lineFrom = (row: number): string => {
    const parent = rowOf(versions.before(nodes[row]!.version));
    if (parent === undefined) return '';
    const [fromX, toX, toY] = [x(row), x(parent), y(parent)];
    // A line that joins another one stays in its lane as long as it can.
    const bend = toY - gapY * 0.65;
    const road =
      fromX === toX ? `V${toY}` : `V${bend}C${fromX} ${toY - gapY / 4} ${toX} ${toY - gapY / 2} ${toX} ${toY}`;
    return `M${fromX} ${y(row)}${road}`;
  };
  const current = rowOf(head);
  // With round ends, a line of next to no length is a dot.
  const dotAt = (row: number): string => (row === current ? '' : `M${x(row)} ${y(row)}h.01`);
  // Side lines first, so that the main line and all versions lie on top.
  const order = [...nodes.keys()].sort((a, b) => nodes[b]!.lane - nodes[a]!.lane);
  const groups = Map.groupBy(order, (row) => `${Math.floor(row / rowsTogether)} ${color(nodes[row]!)}`);
  const paths = (part: (row: number) => string): string =>
    [...groups.values()]
      .map((group) => `<path stroke="${color(nodes[group[0]!]!)}" d="${group.map(part).join('')}"/>`)
      .join('');
  const dots = `<g stroke-width="${2 * radius}" stroke-linecap="round">${paths(dotAt)}</g>`;
  const marked =
    current === undefined
      ? ''
      : `<circle cx="${x(current)}" cy="${y(current)}" r="${radius}" fill="${color(nodes[current]!)}" style="stroke:${colors.head}"/>`;
  const width = Math.min(nodes.reduce((most, _, row) => Math.max(most, x(row)), 0) + radius + line + 1, maxWidth);
  const height = Math.min(y(nodes.length - 1) + gapY / 2, maxHeight);
  const size = `width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size} fill="none" stroke-width="${line}">${paths(lineFrom)}${dots}${marked}</svg>`;
}

// Paints the surroundings that light a 3D scene and stand behind it: small, soft, and with the true strength of lamps,
// windows and the sun. How light scatters on rough surfaces is worked out here too: a graphics card does it in no time, a
// machine without one in seconds, for every scene that is opened.
import { DataUtils } from 'three';
import { SIDE_EDGES } from '../../desktop/ui/compare/preview/scene/viewer/environment-format.ts';

type Light = readonly [red: number, green: number, blue: number];
type Direction = readonly [x: number, y: number, z: number];

const clamp = (value: number): number => Math.min(1, Math.max(0, value));
const smooth = (from: number, to: number, value: number): number => {
  const share = clamp((value - from) / (to - from));
  return share * share * (3 - 2 * share);
};
const scale = (light: Light, by: number): Light => [light[0] * by, light[1] * by, light[2] * by];
const add = (one: Light, other: Light): Light => [one[0] + other[0], one[1] + other[1], one[2] + other[2]];
const mix = (one: Light, other: Light, share: number): Light => add(scale(one, 1 - share), scale(other, share));

/** The shorter way from one direction to another, in degrees. */
const apart = (one: number, other: number): number => Math.abs(((one - other + 540) % 360) - 180);

/** How much of a soft-edged rectangle lies in a direction. */
function pane(right: number, up: number, at: { right: number; up: number; width: number; height: number }): number {
  const [across, along] = [apart(right, at.right) / at.width, Math.abs(up - at.up) / at.height];
  return (1 - smooth(0.42, 0.5, across)) * (1 - smooth(0.42, 0.5, along));
}

/** Stains of a size, the same at every build, and without a seam behind the viewer. */
function stains(right: number, up: number, size: number): number {
  const columns = Math.round(360 / size);
  const random = (column: number, row: number): number => {
    const value = Math.sin((((column % columns) + columns) % columns) * 127.1 + row * 311.7) * 43758.5453;
    return value - Math.floor(value);
  };
  const [x, y] = [(right * columns) / 360, up / size];
  const [column, row] = [Math.floor(x), Math.floor(y)];
  const [across, along] = [smooth(0, 1, x - column), smooth(0, 1, y - row)];
  const line = (at: number): number => random(column, at) * (1 - across) + random(column + 1, at) * across;
  return line(row) * (1 - along) + line(row + 1) * along;
}

/** What a direction shows: degrees to the right, and up from the horizon. */
type Surroundings = (right: number, up: number) => Light;

/** A grey room with lamps behind cloth. */
const photoStudio: Surroundings = (right, up) => {
  const room: Light = up < -8 ? [0.34, 0.35, 0.36] : mix([0.3, 0.31, 0.33], [0.07, 0.075, 0.08], smooth(-8, 60, up));
  const lamps = [
    { right: 305, up: 38, width: 58, height: 40, strength: 11 },
    { right: 62, up: 24, width: 22, height: 62, strength: 8 },
    { right: 180, up: 30, width: 76, height: 20, strength: 4 },
  ];
  const overhead = smooth(70, 76, up) * 5;
  const strength = lamps.reduce((sum, lamp) => sum + pane(right, up, lamp) * lamp.strength, overhead);
  return add(room, scale([1, 0.985, 0.96], strength));
};

/** A dry bed of earth between its banks, under the sun of an afternoon. */
const parchedCanal: Surroundings = (right, up) => {
  const bank = 5 + 5 * stains(right, 0, 24) + 1.5 * stains(right, 7, 5) + 6 * Math.cos((right * Math.PI) / 90) ** 4;
  const grain = 0.75 + 0.3 * stains(right, up, 9) + 0.2 * stains(right, up, 2.5);
  if (up < -2) return scale([0.5, 0.38, 0.25], grain * (1 - 0.25 * smooth(-2, -60, up)));
  const earth = scale([0.34, 0.25, 0.15], grain);
  const sky = mix([0.86, 0.9, 0.95], [0.16, 0.34, 0.78], smooth(0, 70, up));
  const clouds = smooth(0.55, 0.95, 0.7 * stains(right, up * 2.5, 26) + 0.3 * stains(right, up * 2.5, 8)) * 0.6;
  const fromSun = Math.hypot(apart(right, 320) * Math.cos((up * Math.PI) / 180), up - 42);
  const sun = 220 * (1 - smooth(1.6, 2.6, fromSun)) + 1.6 * Math.exp(-fromSun / 9);
  return mix(
    earth,
    add(mix(sky, [1.1, 1.1, 1.1], clouds), scale([1, 0.93, 0.8], sun)),
    smooth(bank - 0.6, bank + 0.6, up),
  );
};

/** A warm hall with tall windows, lustres, and a floor that mirrors them. */
const ballroom: Surroundings = (right, up) => {
  const isFloor = up < -14;
  const height = isFloor ? -28 - up : up;
  const toWindow = apart((right + 15) % 30, 15) / 6;
  const window =
    (1 - smooth(0.85, 1, toWindow)) * smooth(-9, -7, height) * (1 - smooth(26, 29, height + toWindow ** 2 * 5));
  const wall = mix([0.42, 0.26, 0.13], [0.62, 0.47, 0.3], smooth(-14, 50, height));
  const ceiling = smooth(44, 52, height);
  const toLustre = Math.hypot(apart((right + 36) % 72, 36) * 0.7, height - 40);
  const lustre = 42 * (1 - smooth(2.5, 5, toLustre)) + 0.9 * Math.exp(-toLustre / 10);
  const hall = add(mix(wall, [0.58, 0.48, 0.36], ceiling), scale([1, 0.76, 0.45], lustre));
  const light = mix(hall, [2.6, 2.9, 3.3], window);
  return isFloor ? add([0.13, 0.07, 0.035], scale(light, 0.2)) : light;
};

/** What lights a scene when nothing stands behind it: soft lamps in the dark. */
const workshop: Surroundings = (right, up) => {
  const lamps = [
    { right: 318, up: 46, width: 90, height: 56, strength: 5 },
    { right: 70, up: 18, width: 50, height: 70, strength: 2.2 },
    { right: 200, up: 34, width: 70, height: 40, strength: 1.6 },
  ];
  const strength = lamps.reduce(
    (sum, lamp) => sum + pane(right, up, lamp) * lamp.strength,
    0.32 + 0.2 * smooth(-40, 90, up),
  );
  return scale([1, 1, 1], strength);
};

/** The middle of each point on the six sides of a box, in the order of the graphics card. */
function pointsOf(edge: number): Direction[] {
  const steps = Array.from({ length: edge }, (_, index) => ((index + 0.5) * 2) / edge - 1);
  const sides: ((across: number, along: number) => Direction)[] = [
    (across, along) => [1, -along, -across],
    (across, along) => [-1, -along, across],
    (across, along) => [across, 1, along],
    (across, along) => [across, -1, -along],
    (across, along) => [across, -along, 1],
    (across, along) => [-across, -along, -1],
  ];
  return sides
    .flatMap((side) => steps.flatMap((along) => steps.map((across) => side(across, along))))
    .map(([x, y, z]) => scale([x, y, z], 1 / Math.hypot(x, y, z)));
}

/** Scenes are seen from above. They stand as high, so that the horizon is in view behind them. */
const RAISED = 15;

const seen = (surroundings: Surroundings, [x, y, z]: Direction): Light =>
  surroundings((Math.atan2(x, -z) * 180) / Math.PI + 360, (Math.asin(y) * 180) / Math.PI + RAISED);

/** The light that a surface of a roughness throws back in a direction, from all that lies around. */
function scattered(
  towards: Direction,
  roughness: number,
  around: { from: Direction; light: Light; size: number }[],
): Light {
  const square = roughness ** 4;
  let [red, green, blue, sum] = [0, 0, 0, 0];
  for (const { from, light, size } of around) {
    const straight = towards[0] * from[0] + towards[1] * from[1] + towards[2] * from[2];
    if (straight <= 0) continue;
    const share = (size * straight * square) / (((1 + straight) / 2) * (square - 1) + 1) ** 2;
    red += light[0] * share;
    green += light[1] * share;
    blue += light[2] * share;
    sum += share;
  }
  return [red / sum, green / sum, blue / sum];
}

const [SHARP, HALF, COARSE] = SIDE_EDGES;

function paint(surroundings: Surroundings): Uint8Array {
  /** The mean of the four points that become one. */
  const soft = (edge: number): Light[] =>
    pointsOf(edge).map((point) => {
      const off = 0.5 / edge;
      const near = [-off, off].flatMap((x) =>
        [-off, off].map((y): Direction => [point[0] + x, point[1] + y, point[2] - x]),
      );
      return scale(near.map((each) => seen(surroundings, scale(each, 1 / Math.hypot(...each)))).reduce(add), 1 / 4);
    });
  const coarse = soft(COARSE);
  // Points in the corners of a side cover less of the view.
  const around = pointsOf(COARSE).map((from, index) => {
    const size = Math.max(...from.map(Math.abs)) ** 3;
    return { from, light: coarse[index]!, size };
  });
  const lights = SIDE_EDGES.flatMap((edge, step) => {
    if (edge === SHARP || edge === HALF) return soft(edge);
    const roughness = 1 - Math.sqrt(1 - step / (SIDE_EDGES.length - 1));
    return pointsOf(edge).map((point) => scattered(point, roughness, around));
  });
  const numbers = lights.flatMap((light) => [...light, 1].map((value) => DataUtils.toHalfFloat(value)));
  return new Uint8Array(Uint16Array.from(numbers).buffer);
}

/** By the names under which the viewer asks for them. */
export const paintEnvironments = (): Record<string, Uint8Array> => ({
  workshop: paint(workshop),
  photo_studio: paint(photoStudio),
  parched_canal_2k: paint(parchedCanal),
  ballroom: paint(ballroom),
});

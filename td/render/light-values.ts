// Screens show light as values from 0 to 255 that grow faster in the dark than the light does.

/** The light of each value. */
export const toLinear = Float32Array.from({ length: 256 }, (_, value) => {
  const part = value / 255;
  return part <= 0.040_45 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
});

const steps = 4096;
const values = Uint8Array.from({ length: steps + 1 }, (_, step) => {
  const light = step / steps;
  return Math.round(255 * (light <= 0.003_130_8 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055));
});

/** The value that shows some light; what lies outside the range takes its nearer end. */
export const fromLinear = (light: number): number =>
  values[Math.max(0, Math.min(steps, Math.round(light * steps) || 0))]!;

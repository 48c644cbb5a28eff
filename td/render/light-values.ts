// Conversion between linear light and sRGB values.

/** Linear light by sRGB value. */
export const toLinear = Float32Array.from({ length: 256 }, (_, value) => {
  const part = value / 255;
  return part <= 0.040_45 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
});

const steps = 4096;
const values = Uint8Array.from({ length: steps + 1 }, (_, step) => {
  const light = step / steps;
  return Math.round(255 * (light <= 0.003_130_8 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055));
});

/** The sRGB value of linear light, clamped. */
export const fromLinear = (light: number): number =>
  values[Math.max(0, Math.min(steps, Math.round(light * steps) || 0))]!;

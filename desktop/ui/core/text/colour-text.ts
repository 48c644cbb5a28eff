// Experiments carry their colour as "(R=0.431373:G=0.270588:B=0.729412:A=1.000000)".

const form = /^\(R=(\d+(?:\.\d*)?):G=(\d+(?:\.\d*)?):B=(\d+(?:\.\d*)?):A=(\d+(?:\.\d*)?)\)/;
const DEFAULT_COLOUR = '#B39DDB';

/** The colour as a page draws it. */
export function hexFromColorText(text: string | null | undefined): string {
  const channels = form.exec(text ?? '')?.slice(1, 4);
  if (!channels) return DEFAULT_COLOUR;
  return `#${channels
    .map((channel) => Math.round(Math.min(1, Number(channel)) * 255))
    .map((value) => value.toString(16).padStart(2, '0'))
    .join('')}`;
}

/** The way back; the opacity comes from the text that the colour replaces. */
export function colorTextFromHex(hex: string, previous?: string | null): string {
  const digits = hex.replace(/^#/, '');
  const channel = (at: number): number => Number.parseInt(digits.slice(at, at + 2), 16) / 255;
  const alpha = Number(form.exec(previous ?? '')?.[4] ?? 1);
  const [r, g, b, a] = [channel(0), channel(2), channel(4), alpha].map((value) => value.toFixed(6));
  return `(R=${r}:G=${g}:B=${b}:A=${a})`;
}

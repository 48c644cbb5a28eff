export interface BenchRow {
  what: string;
  ours: number;
  reference: number;
  unit: string;
  /** The highest wanted ratio of ours to the reference. */
  aim?: number;
  /** The highest wanted value of ours. */
  most?: number;
}

const headings = ['', 'ours', 'beside', 'ratio', 'aim'];

/** The rows as text: columns that line up, and a mark where an aim is missed. */
export function benchTable(rows: readonly BenchRow[]): string {
  const cells = rows.map(({ what, ours, reference, unit, aim, most }) => {
    const ratio = ours / reference;
    const missed = ratio > (aim ?? Infinity) || ours > (most ?? Infinity) ? ' !' : '';
    const wanted = aim?.toFixed(2) ?? (most === undefined ? '' : `${most} ${unit}`);
    return [what, amount(ours, unit), amount(reference, unit), ratio.toFixed(2), wanted + missed];
  });
  const widths = headings.map((_, i) => Math.max(...[headings, ...cells].map((row) => row[i]!.length)));
  const line = (row: readonly string[]): string =>
    row
      .map((cell, i) => (i === 0 || i === 4 ? cell.padEnd(widths[i]!) : cell.padStart(widths[i]!)))
      .join('  ')
      .trimEnd();
  return `${[headings, ...cells].map(line).join('\n')}\n`;
}

function amount(value: number, unit: string): string {
  const digits = value >= 100 ? 0 : value >= 10 ? 1 : 2;
  return `${value.toLocaleString('en', { minimumFractionDigits: digits, maximumFractionDigits: digits })} ${unit}`;
}

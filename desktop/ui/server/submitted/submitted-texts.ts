const ENDS_OF_HASH = 6;
/** From here on a time must be in milliseconds: as seconds it would lie centuries ahead. */
const FIRST_MILLISECONDS = 10 ** 10;

/** Both ends of a long hash. */
export function humanReadableVersionHash(hash: string): string {
  const letters = Array.from(hash);
  if (letters.length <= 2 * ENDS_OF_HASH) return hash;
  return `${letters.slice(0, ENDS_OF_HASH).join('')}...${letters.slice(-ENDS_OF_HASH).join('')}`;
}

/** A server's time as "2026-05-21 16:08"; nothing when it can't be read. */
export function formatUnixTimestamp(time: string): string {
  const value = Number.parseInt(time, 10);
  if (!Number.isFinite(value)) return '';
  const date = new Date(value < FIRST_MILLISECONDS ? value * 1000 : value);
  const two = (part: number): string => String(part).padStart(2, '0');
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');
  return `${day} ${two(date.getHours())}:${two(date.getMinutes())}`;
}

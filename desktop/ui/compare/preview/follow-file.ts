import { statPath } from '../../core/index.ts';

const LOOK_EVERY_MS = 1000;
/** A log may never hold still. */
const MOST_RESTLESS_LOOKS = 3;

/**
 * Tells the time of the last change each time a file has been saved anew, if possible once it has held still between two
 * looks. Ends with the function that comes back.
 */
export function followFile(path: string, onSaved: (mtimeMs: number) => void): () => void {
  let known: string | undefined;
  let last: string | undefined;
  let restless = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  const look = async (): Promise<void> => {
    const facts = await statPath(path).catch(() => undefined);
    if (isOver) return;
    const now = facts && `${facts.size} ${facts.mtimeMs}`;
    known ??= now;
    if (facts && now !== known && (now === last || ++restless === MOST_RESTLESS_LOOKS)) {
      known = now;
      restless = 0;
      onSaved(facts.mtimeMs);
    }
    last = now;
    timer = setTimeout(() => void look(), LOOK_EVERY_MS);
  };
  void look();
  return () => {
    isOver = true;
    clearTimeout(timer);
  };
}

import { randomWord } from '../core/index.ts';

/** A name for a workspace that nobody had to think up. */
export function generateWorkspaceName(): string {
  const word = randomWord();
  return `${word[0]!.toUpperCase()}${word.slice(1)}-${randomWord()}`;
}

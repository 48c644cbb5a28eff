import { randomWord } from './random-name-words.ts';

/** The message of a version that got none. */
export function randomVersionName(): string {
  return `Version ${randomWord()}-${randomWord()}`;
}

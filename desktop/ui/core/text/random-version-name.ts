import { RANDOM_NAME_WORDS } from './random-name-words.ts';

const anyWord = (): string => RANDOM_NAME_WORDS[Math.floor(Math.random() * RANDOM_NAME_WORDS.length)]!;

/** The message of a version that got none. */
export function randomVersionName(): string {
  return `Version ${anyWord()}-${anyWord()}`;
}

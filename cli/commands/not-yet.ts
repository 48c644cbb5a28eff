import { Failure } from '../failure.ts';
import { command, type Command } from '../grammar.ts';

export function notYet(what: string): never {
  throw new Failure('refused', `Orvik's own server can't ${what} yet.`);
}

/** Commands whose argument lists are known and taken, so that whoever sends one hears the reason. */
export const later = (what: string, ...words: string[]): Command[] =>
  words.map((each) =>
    command({
      words: each,
      help: `Orvik's own server can't ${what} yet.`,
      hidden: true,
      names: { arguments: 'any' },
      streams: true,
      run: () => notYet(what),
    }),
  );

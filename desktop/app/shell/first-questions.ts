import { readFileSync } from 'node:fs';
import { fileCalls, manyFilesCalls, replaceFile } from './files.ts';
import { wireError, type Foretold, type WireAnswer } from './wire.ts';

const { access, lstat, readText, realPath, stat } = fileCalls;
/** What changes nothing, so that it can be asked for nobody. */
const questions: Record<string, (...args: never[]) => unknown> = {
  access,
  lstat,
  lstatMany: manyFilesCalls.lstatMany,
  readText,
  realPath,
  stat,
};

/** The page gets them all at once, before it does anything else. */
const mostCharacters = 256 * 1024;

/**
 * A page begins with questions about files, much the same ones each time, and waits for every answer. So the questions
 * of the last start are kept, and answered before the next one asks them.
 */
export class FirstQuestions {
  readonly #file: string;
  readonly #validFor: number;
  #asked: string[] = [];

  /** An answer counts for longer than a start takes, in milliseconds, and not much longer. */
  constructor(file: string, validFor = 2000) {
    this.#file = file;
    this.#validFor = validFor;
  }

  answer(): Foretold {
    const answers: Record<string, WireAnswer> = {};
    let characters = 0;
    for (const question of (this.#asked = this.#read())) {
      const [method, ...args] = JSON.parse(question) as [string, ...never[]];
      if (!Object.hasOwn(questions, method)) continue;
      const answer = answerOf(() => questions[method]!(...args));
      characters += JSON.stringify(answer).length;
      if (characters > mostCharacters) break;
      answers[question] = answer;
    }
    return { methods: Object.keys(questions), answers, until: Date.now() + this.#validFor };
  }

  /** Takes what the page asked this time. */
  keep(asked: string[]): void {
    if (asked.join() === this.#asked.join()) return;
    this.#asked = asked;
    replaceFile(this.#file, JSON.stringify(asked));
  }

  #read(): string[] {
    try {
      const asked = JSON.parse(readFileSync(this.#file, 'utf8')) as unknown;
      return Array.isArray(asked) ? asked.filter((each) => typeof each === 'string') : [];
    } catch {
      return []; // the page asks by itself, as it did the first time
    }
  }
}

function answerOf(answer: () => unknown): WireAnswer {
  try {
    return { value: answer() };
  } catch (error) {
    return { error: wireError(error) };
  }
}

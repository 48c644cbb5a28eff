import { readFileSync } from 'node:fs';
import { fileCalls, manyFilesCalls, replaceFile } from './files.ts';
import { wireError, type Foretold, type WireAnswer } from './wire.ts';

const { access, lstat, readText, realPath, stat } = fileCalls;
/** Calls that only read, so that they can be made in advance. */
const questions: Record<string, (...args: never[]) => unknown> = {
  access,
  lstat,
  lstatMany: manyFilesCalls.lstatMany,
  readText,
  realPath,
  stat,
};

/** All answers are a part of the page's first script, which should stay small. */
const mostCharacters = 256 * 1024;

/**
 * A prefetch cache for the first page's file calls. A starting page makes nearly the same ones each time and waits for
 * each: those of the last start are saved, and answered in advance at the next.
 */
export class FirstQuestions {
  readonly #file: string;
  readonly #validFor: number;
  #asked: string[] = [];

  /** Answers expire after `validFor` milliseconds: a little longer than a start takes. */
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

  /** Saves what the page asked this time, for the next start. */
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

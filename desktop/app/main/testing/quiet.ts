import type { TestContext } from 'node:test';

/** Keeps what the host says out of the test's output, and gives it. */
export function quiet(test: TestContext): string[] {
  const lines: string[] = [];
  for (const kind of ['log', 'warn', 'error'] as const)
    test.mock.method(console, kind, (...words: unknown[]) => void lines.push(words.join(' ')));
  return lines;
}

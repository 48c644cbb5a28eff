// Checks and tests everything, cheapest first, and stops at the first part that fails.
import { globSync } from 'node:fs';
import { fail, pinnedNode, root, run } from './setup.mjs';

const node = (...args: string[]): void => run(pinnedNode, args);

function files(pattern: string): string[] {
  const found = globSync(pattern, { cwd: root });
  if (!found.length) fail(`No test matches ${pattern}.`);
  return found;
}

node('scripts/lint.ts');
node('--test', '--test-concurrency=4', ...files('{cli,desktop,scripts,td}/**/*.test.ts'));
node('node_modules/@angular/cli/bin/ng.js', 'test');
node('--test', '--test-concurrency=3', ...files('test/e2e/*.e2e.ts'));

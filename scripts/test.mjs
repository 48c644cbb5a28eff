// `npm test`: sets up what is missing, then checks and tests everything, cheapest first.
import { globSync } from 'node:fs';
import { buildPages, ensureBrowser, ensureTestScreen, fail, installPackages, pinnedNode, root, run } from './setup.mjs';

installPackages();
if (!process.versions.node.startsWith('24.')) {
  // This script may have been started by an older Node; from here on the pinned one takes over.
  run(pinnedNode, [import.meta.filename ?? 'scripts/test.mjs', ...process.argv.slice(2)]);
  process.exit(0);
}
ensureBrowser();
ensureTestScreen();

const tool = (path, ...args) => run(pinnedNode, [`node_modules/${path}`, ...args]);
const files = (...patterns) => {
  const found = patterns.flatMap((pattern) => globSync(pattern, { cwd: root }));
  if (!found.length) fail(`No test matches ${patterns.join(', ')}.`);
  return found;
};

tool('oxlint/bin/oxlint');
tool('oxfmt/bin/oxfmt', '--check');
run(pinnedNode, ['scripts/check-doors.ts']);
buildPages();
run(pinnedNode, ['--test', '--test-isolation=none', ...files('{cli,desktop,scripts}/**/*.test.ts')]);
tool('@angular/cli/bin/ng.js', 'test');
run(pinnedNode, ['--test', '--test-concurrency=3', ...files('test/e2e/*.e2e.ts')]);

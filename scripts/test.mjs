// `npm test`: sets up what is missing, then lets the pinned Node check everything.
import {
  buildPages,
  ensureBrowser,
  ensurePackageTools,
  ensureTestScreen,
  installPackages,
  pinnedNode,
  run,
} from './setup.mjs';

installPackages();
ensureBrowser();
ensureTestScreen();
ensurePackageTools();
buildPages();
run(pinnedNode, ['scripts/check-all.ts']);

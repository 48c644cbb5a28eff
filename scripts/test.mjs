// `npm test`: sets up what is missing, then lets the pinned Node check everything.
import {
  buildPages,
  buildPrograms,
  ensureBrowser,
  ensurePackageTools,
  ensureTestScreen,
  inTurn,
  installPackages,
  pinnedNode,
  run,
} from './setup.mjs';

await inTurn(async () => {
  await installPackages();
  ensureBrowser();
  ensureTestScreen();
  ensurePackageTools();
  buildPages();
  buildPrograms();
});
run(pinnedNode, ['scripts/check-all.ts']);

// `npm test`: sets up what is missing, then lets the pinned Node check everything.
import {
  bringPackageTools,
  buildPages,
  buildPrograms,
  ensureBrowser,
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
  bringPackageTools();
  buildPages();
  buildPrograms();
});
run(pinnedNode, ['scripts/check-all.ts']);

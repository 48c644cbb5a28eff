// `npm test`: sets up what is missing, then lets the pinned Node check everything.
import { buildPages, ensureBrowser, ensureTestScreen, installPackages, pinnedNode, run } from './setup.mjs';

installPackages();
ensureBrowser();
ensureTestScreen();
buildPages();
run(pinnedNode, ['scripts/check-all.ts']);

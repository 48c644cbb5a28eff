// `npm run package [-- --feed ADDRESS]`: sets up what is missing, then makes the packages that people install.
import { buildPages, ensurePackageTools, installPackages, pinnedNode, run } from './setup.mjs';

installPackages();
ensurePackageTools();
buildPages({ always: true });
run(pinnedNode, ['scripts/package/package.ts', ...process.argv.slice(2)]);

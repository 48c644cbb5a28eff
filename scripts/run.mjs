// Installs missing packages, then lets the pinned Node run a script or anything else, whatever Node npm has.
import { inTurn, installPackages, pinnedNode, run } from './setup.mjs';

await inTurn(installPackages);
run(pinnedNode, process.argv.slice(2));

// `npm run lint`, `format`, `bench` and `torture`: lets the pinned Node run a script, whatever Node npm has.
import { inTurn, installPackages, pinnedNode, run } from './setup.mjs';

await inTurn(installPackages);
run(pinnedNode, process.argv.slice(2));

// `npm run lint`, `format`, `bench` and `torture`, and single tests: lets the pinned Node run a script, whatever Node npm
// has.
import { buildPrograms, inTurn, installPackages, pinnedNode, run } from './setup.mjs';

const args = process.argv.slice(2);
await inTurn(async () => {
  await installPackages();
  // What was compiled before a pull wouldn't fit the tests.
  if (args.includes('--test')) buildPrograms();
});
run(pinnedNode, args);

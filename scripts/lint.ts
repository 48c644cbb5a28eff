// `npm run lint`: what can be said of the code without running it.
import { pinnedNode, run } from './setup.mjs';

run(pinnedNode, ['node_modules/oxlint/bin/oxlint']);
run(pinnedNode, ['node_modules/oxfmt/bin/oxfmt', '--check']);
run(pinnedNode, ['scripts/check-doors.ts']);

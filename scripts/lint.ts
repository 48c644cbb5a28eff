// `npm run lint`: all static checks.
import { pinnedNode, run } from './setup.mjs';

run(pinnedNode, ['node_modules/oxlint/bin/oxlint']);
run(pinnedNode, ['node_modules/oxfmt/bin/oxfmt', '--check']);
run(pinnedNode, ['scripts/check-doors.ts']);

// `npm start [-- SWITCHES]`: sets up what is missing, then starts the program.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildPrograms, buildPages, ensureBrowser, inTurn, installPackages, pinnedNode, root } from './setup.mjs';

await inTurn(async () => {
  await installPackages();
  ensureBrowser();
  buildPages({ quiet: true });
  buildPrograms();
});

const program = spawn(pinnedNode, [join(root, 'node_modules/.cache/orvik/host/start.cjs'), ...process.argv.slice(2)], {
  // Paths in the arguments start where the person is; npm has left that folder.
  cwd: process.env.INIT_CWD,
  env: {
    ORVIK_DEVTOOLS: 'off',
    ...process.env,
    ORVIK_RESOURCES: '',
    NODE_COMPILE_CACHE: join(root, 'node_modules/.cache/orvik'),
  },
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => program.kill(signal));
program.on('exit', (code, signal) => process.exit(signal ? 1 : code));

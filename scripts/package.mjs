// `npm run package [-- --feed ADDRESS] [--system SYSTEM]`: sets up what is missing, then makes what people install.
import {
  buildPages,
  ensureOwn,
  ensurePackageTools,
  ensureToolsForOthers,
  inTurn,
  installPackages,
  pinnedNode,
  run,
} from './setup.mjs';

const options = process.argv.slice(2);
await inTurn(async () => {
  await installPackages();
  if (options.some((option) => option.startsWith('--system'))) ensureToolsForOthers();
  else ensurePackageTools();
  ensureOwn('dist');
  buildPages({ always: true });
  run(pinnedNode, ['scripts/package/package.ts', ...options]);
});

// `npm run build`: makes an installed clone ready for `desktop/start`.
import { buildPrograms, buildPages, inTurn, installPackages } from './setup.mjs';

await inTurn(async () => {
  await installPackages();
  buildPages({ always: true });
  buildPrograms();
});

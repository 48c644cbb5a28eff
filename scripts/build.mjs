// `npm run build`: makes an installed clone ready for `desktop/start`.
import { buildPrograms, buildPages, installPackages } from './setup.mjs';

installPackages();
buildPages({ always: true });
buildPrograms();

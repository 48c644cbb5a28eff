// `npm run build`: makes an installed clone ready for `desktop/start`.
import { buildPages, installPackages } from './setup.mjs';

installPackages();
buildPages({ always: true });

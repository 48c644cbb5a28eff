// `npm run build`: makes an installed clone ready for `desktop/start`.
import { buildBackEnd, buildPages, installPackages } from './setup.mjs';

installPackages();
buildPages({ always: true });
buildBackEnd();

/** `npm run build` builds the client for a web server, in `dist/`. */
import { checkNode, installPackages, run } from './setup.mjs';

checkNode();
installPackages();
process.exit(run(process.execPath, ['node_modules/vite/bin/vite.js', 'build', ...process.argv.slice(2)]) ? 0 : 1);

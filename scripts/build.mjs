/** `npm run build` builds the client for a web server, in `dist/`. */
import environment from '../config/environment.mjs';
import { checkNode, installPackages, run } from './setup.mjs';

checkNode();
installPackages();
if (!run(process.execPath, ['node_modules/vite/bin/vite.js', 'build', ...process.argv.slice(2)])) process.exit(1);

const { appVersion, defaultBackends } = environment('production');
const backends = defaultBackends.map(({ name, url }) => `${name} (${url})`).join(', ');
console.log(`\nVersion ${appVersion} is built. The backend that it knows: ${backends}. See config/environment.mjs.`);

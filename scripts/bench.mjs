/**
 * `npm run bench` measures how fast the production build is, and prints each figure beside its aim.
 */
import { checkNode, installPackages, needChromium, run } from './setup.mjs';

checkNode();
installPackages();
await needChromium();
const wanted = process.argv.slice(2);
process.exit(run(process.execPath, ['--import', 'tsx', 'scripts/bench/index.ts', ...wanted]) ? 0 : 1);

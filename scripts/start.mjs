/** `npm start`: everything that a newcomer needs to see the client at work. */
import { checkNode, installPackages, run } from './setup.mjs';

checkNode();
installPackages();
process.exit(run(process.execPath, ['--import', 'tsx', 'scripts/start.ts']) ? 0 : 1);

/** `npm run desktop [-- duru:/LINK]` opens the client as a desktop application, in its own window. */
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { checkNode, installPackages, needDesktop, run } from './setup.mjs';

checkNode();
installPackages();
await needDesktop();

const SOURCES = [
  'app',
  'build',
  'config',
  'public',
  'translations',
  'index.html',
  'package-lock.json',
  'vite.config.mjs',
];

/**
 * Returns the newest change below a path, in ms. A folder's own time doesn't count. A missing path
 * gives 0, so without `dist/index.html` any existing source file counts as newer and the client is
 * built.
 */
function changedAt(path) {
  const stat = statSync(path, { throwIfNoEntry: false });
  if (!stat?.isDirectory()) return stat?.mtimeMs ?? 0;
  return Math.max(...readdirSync(path).map((name) => changedAt(join(path, name))));
}

if (!process.env.DURU_DIST && changedAt('dist/index.html') < Math.max(...SOURCES.map(changedAt))) {
  console.log('Building the client, which takes a minute …');
  const isBuilt = run(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn']);
  if (!isBuilt) process.exit(1);
}

/**
 * These imports must stay dynamic: static ones would be resolved before `installPackages` has run.
 */
const { register } = await import('tsx/esm/api');
register();
await import('./desktop.ts');

/**
 * `npm test`: types, lint, unit and rendering tests, then the flows through the production build.
 * `npm run check` leaves the flows out.
 */
import { spawn } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { checkNode, installPackages, needChromium } from './setup.mjs';

checkNode();
installPackages();
needChromium();

/** One step. It tells what it did when it has ended, so that steps can run side by side. */
function step(name, [program, ...args], { quiet = true, env = {} } = {}) {
  return new Promise((resolve) => {
    const begin = Date.now();
    const output = [];
    const child = spawn(join('node_modules', '.bin', program), args, {
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => output.push(chunk));
    child.on('error', (error) => output.push(Buffer.from(`${error}\n`)));
    child.on('close', (code) => {
      const passed = code === 0;
      console.log(`\n${passed ? '✓' : '✗'} ${name} (${((Date.now() - begin) / 1000).toFixed(1)} s)`);
      if (!passed || !quiet) process.stdout.write(Buffer.concat(output));
      resolve(passed);
    });
  });
}

async function sideBySide(...steps) {
  const results = await Promise.all(steps);
  if (results.includes(false)) process.exit(1);
}

const build = (mode, folder) => [
  'vite',
  'build',
  '--mode',
  mode,
  '--outDir',
  folder,
  '--emptyOutDir',
  '--logLevel',
  'warn',
];
const peerTests = readdirSync('peers', { recursive: true })
  .filter((file) => file.endsWith('-test.ts'))
  .map((file) => join('peers', file));
const withFlows = process.argv[2] !== 'check';

async function testInBrowser() {
  // With the framework's own checks, which would otherwise strike on the development server only.
  const isBuilt = await step('test build', build('test', 'dist-test'), { env: { NODE_ENV: 'development' } });
  return isBuilt && step('tests in the browser', ['testem', 'ci'], { quiet: false, env: { DURU_DIST: 'dist-test' } });
}

await sideBySide(
  testInBrowser(),
  step('tests of the peers', ['tsx', '--test', '--test-reporter=spec', ...peerTests], { quiet: false }),
  step('lint', ['eslint', '.']),
  step('format', ['prettier', '--check', '--log-level', 'warn', '.']),
  step('types of the client', ['ember-tsc', '--noEmit']),
  // The flows' project holds the peers and the scripts, too.
  step('types of the Node programs', ['tsc', '--noEmit', '--project', 'tests/flows']),
  withFlows && step('production build', build('production', 'dist')),
);
// Flows watch the pace of pictures, so nothing else runs beside them.
if (withFlows) await sideBySide(step('flows', ['playwright', 'test', '--config', 'tests/flows'], { quiet: false }));

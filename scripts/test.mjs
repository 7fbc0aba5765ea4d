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
const nodeProjects = ['peers', 'scripts', 'tests/flows'];
const nodeTests = readdirSync('peers', { recursive: true })
  .filter((file) => file.endsWith('-test.ts'))
  .map((file) => join('peers', file));

await sideBySide(
  step('types', ['ember-tsc', '--noEmit']),
  ...nodeProjects.map((folder) => step(`types in ${folder}`, ['tsc', '--noEmit', '--project', folder])),
  step('lint', ['eslint', '.']),
  step('format', ['prettier', '--check', '--log-level', 'warn', '.']),
  // With the framework's own checks, which would otherwise strike on the development server only.
  step('test build', build('test', 'dist-test'), { env: { NODE_ENV: 'development' } }),
);
await sideBySide(
  step('tests in the browser', ['testem', 'ci'], { quiet: false, env: { DURU_DIST: 'dist-test' } }),
  step('tests of the peers', ['tsx', '--test', '--test-reporter=spec', ...nodeTests], { quiet: false }),
);
if (process.argv[2] === 'check') process.exit(0);

await sideBySide(step('production build', build('production', 'dist')));
await sideBySide(step('flows', ['playwright', 'test', '--config', 'tests/flows'], { quiet: false }));

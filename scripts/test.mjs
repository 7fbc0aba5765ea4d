/**
 * `npm test` checks types and lint, runs the unit and rendering tests, and then the flows through the production build.
 * `npm run check` leaves the flows out. `npm test unit NAME` and `npm test flow NAME` run only tests with this name.
 */
import { spawn, spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import {
  checkNode,
  hasManyAddresses,
  installPackages,
  needChromium,
  needHeadlessChromium,
  needUnseenDisplay,
} from './setup.mjs';

checkNode();
installPackages();
needHeadlessChromium();
await needChromium();

/** The tools' own scripts. What lies in `node_modules/.bin` can't be started alike on every system. */
const TOOLS = {
  'ember-tsc': 'node_modules/@glint/ember-tsc/bin/ember-tsc.js',
  eslint: 'node_modules/eslint/bin/eslint.js',
  playwright: 'node_modules/@playwright/test/cli.js',
  prettier: 'node_modules/prettier/bin/prettier.cjs',
  testem: 'node_modules/testem/testem.js',
  tsc: 'node_modules/typescript/bin/tsc',
  tsx: 'node_modules/tsx/dist/cli.mjs',
  vite: 'node_modules/vite/bin/vite.js',
};

/**
 * Runs a tool. Several steps run at the same time, so the output is printed only when the program has ended, and for
 * a `quiet` step only if it has failed. A step that runs `alone` prints each line at once.
 */
function step(name, [tool, ...args], { alone = false, quiet = true, env = {} } = {}) {
  return new Promise((resolve) => {
    const begin = Date.now();
    const output = [];
    const child = spawn(process.execPath, [TOOLS[tool], ...args], {
      env: { ...process.env, ...env },
      stdio: ['ignore', ...(alone ? ['inherit', 'inherit'] : ['pipe', 'pipe'])],
    });
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', (chunk) => output.push(chunk));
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
const nodeTests = ['peers', 'shells'].flatMap((folder) =>
  readdirSync(folder, { recursive: true })
    .filter((file) => file.endsWith('-test.ts'))
    .map((file) => join(folder, file)),
);

// The tests need a development build, because only there the framework checks how it is used.
const testBuild = () => step('test build', build('test', 'dist-test'), { env: { NODE_ENV: 'development' } });
const productionBuild = () => step('production build', build('production', 'dist'));

const browserTests = async (name = '') =>
  (await testBuild()) &&
  step('tests in the browser', ['testem', 'ci'], { quiet: false, env: { DURU_DIST: 'dist-test', DURU_TESTS: name } });

const flows = (name = '') =>
  step('flows', ['playwright', 'test', '--config', 'tests/flows', '--grep', name], { alone: true });

const checks = () => [
  browserTests(),
  step('tests of the Node programs', ['tsx', '--test', '--test-reporter=spec', ...nodeTests], { quiet: false }),
  step('lint', ['eslint', '.']),
  step('format', ['prettier', '--check', '--log-level', 'warn', '.']),
  step('types of the client', ['ember-tsc', '--noEmit']),
  // The TypeScript project of the flows also includes the peers, the scripts and the shells.
  step('types of the Node programs', ['tsc', '--noEmit', '--project', 'tests/flows']),
];

/**
 * Whether the flows with this name include `gallery-flow.ts`. It runs in the test build, all others in the production
 * build.
 */
function needGallery(name) {
  const list = [TOOLS.playwright, 'test', '--config', 'tests/flows', '--grep', name, '--list'];
  const { stdout } = spawnSync(process.execPath, list, { encoding: 'utf8' });
  return stdout.includes('gallery-flow');
}

/** Prints as the last line what isn't tested, even if the run fails. Further up, nobody would see it. */
const admit = (untested) => process.on('exit', () => console.log(`\nNOT TESTED: ${untested}`));

const [, , part, name] = process.argv;
if (part === 'check') await sideBySide(...checks());
else if (part === 'unit') await sideBySide(browserTests(name));
else {
  const canRunFlows = await hasManyAddresses();
  const missing = needUnseenDisplay();
  if (!canRunFlows) admit('the flows. They need Linux or Windows, because each gives its box an address of its own.');
  else if (missing.length > 0)
    admit(`desktop application, phone and Chromebook. Their flows need ${missing.join(', ')}.`);
  const before = part !== 'flow' ? checks() : needGallery(name ?? '') ? [testBuild()] : [];
  await sideBySide(...before, productionBuild());
  // Some flows measure how fast pictures arrive, so nothing else may run at the same time.
  if (canRunFlows) await sideBySide(flows(name));
}

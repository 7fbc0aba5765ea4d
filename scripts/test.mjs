/**
 * `npm test`: types, lint, unit and rendering tests, then the flows through the production build.
 * `npm run check` leaves the flows out. `npm test unit NAME` and `npm test flow NAME` run only what has this name.
 */
import { spawn, spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { checkNode, installPackages, needChromium, needUnseenDisplay } from './setup.mjs';

checkNode();
installPackages();
needChromium();

/**
 * Runs a program, and prints its output when it has ended, so that steps side by side don't mix their lines. A step that
 * runs `alone` prints each line as it comes.
 */
function step(name, [program, ...args], { alone = false, quiet = true, env = {} } = {}) {
  return new Promise((resolve) => {
    const begin = Date.now();
    const output = [];
    const child = spawn(join('node_modules', '.bin', program), args, {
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

// A development build, because only there the framework checks how it is used.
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
  // The flows' project holds the peers and the scripts, too.
  step('types of the Node programs', ['tsc', '--noEmit', '--project', 'tests/flows']),
];

/** The gallery runs in the test build, all other flows in the production build. */
function needGallery(name) {
  const list = ['test', '--config', 'tests/flows', '--grep', name, '--list'];
  const { stdout } = spawnSync(join('node_modules', '.bin', 'playwright'), list, { encoding: 'utf8' });
  return stdout.includes('gallery-flow');
}

const [, , part, name] = process.argv;
if (part === 'check') await sideBySide(...checks());
else if (part === 'unit') await sideBySide(browserTests(name));
else {
  const missing = needUnseenDisplay();
  if (missing.length > 0) {
    // The last line, also of a run that fails: further up, nobody would see it.
    process.on('exit', () =>
      console.log(`\nNOT TESTED: desktop application, phone and Chromebook. Their flows need ${missing.join(', ')}.`),
    );
  }
  const before = part !== 'flow' ? checks() : needGallery(name ?? '') ? [testBuild()] : [];
  await sideBySide(...before, productionBuild());
  // Flows watch the pace of pictures, so nothing else runs beside them.
  await sideBySide(flows(name));
}

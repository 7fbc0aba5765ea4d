import { resolve } from 'node:path';
import { defineConfig } from 'vite';
import { extensions, ember } from '@embroider/vite';
import { babel } from '@rollup/plugin-babel';
import environment, { encode } from './config/environment.mjs';
import { licences } from './build/licences.mjs';
import { anyFolder, componentStyles, earlyParts, fetchParts, modulePreload } from './build/parts.mjs';

const START = resolve('app/main.ts');
const ROOMS = resolve('app/templates/home/rooms/index.gts');
const found = new Map();

/** Whether this file imports that module, or something that imports it, and so on. */
function needs(file, id, graph) {
  if (!found.has(file)) {
    const modules = new Set([file]);
    for (const module of modules)
      for (const imported of graph.getModuleInfo(module)?.importedIds ?? []) modules.add(imported);
    found.set(file, modules);
  }
  return found.get(file).has(id) && id !== START;
}

/** Files that import each other run in an order that chance decides, and one finds the other still empty. */
const noCircles = {
  name: 'no-circles',
  generateBundle(_options, bundle) {
    const done = new Set();
    const visit = (file, path) => {
      if (path.includes(file))
        this.error(`These files import each other: ${path.slice(path.indexOf(file)).join(', ')}`);
      if (done.has(file)) return;
      for (const imported of bundle[file]?.imports ?? []) visit(imported, [...path, file]);
      done.add(file);
    };
    for (const file of Object.keys(bundle)) visit(file, []);
  },
};

export default defineConfig(({ command, mode }) => ({
  resolve: {
    // One for all libraries, so that one setting switches their output on.
    dedupe: ['debug'],
    // The development server can't prepare the JSON files of this library. Its bundle has them inside.
    alias:
      command === 'serve' ? { '@cantoo/pdf-lib': resolve('node_modules/@cantoo/pdf-lib/dist/pdf-lib.esm.js') } : {},
  },
  plugins: [
    {
      name: 'build-configuration',
      transformIndexHtml: (html) => html.replace('%DURU_CONFIG%', encode(environment(mode))),
    },
    anyFolder,
    componentStyles,
    fetchParts,
    earlyParts,
    ember(),
    babel({ configFile: './build/babel.config.mjs', babelHelpers: 'runtime', extensions }),
    licences,
    mode === 'production' && noCircles,
  ],
  build: {
    modulePreload,
    minify: mode === 'production' ? 'oxc' : false,
    // The test page is built beside the client in every mode but production.
    rolldownOptions: {
      checks: { pluginTimings: false }, // compiling the templates is most of the work, as it should be
      output: {
        // Browsers compile files side by side, and keep those that a new version leaves as they were.
        codeSplitting: {
          groups: [
            { name: 'framework', test: /node_modules\/(ember-source|@glimmer|@ember|@embroider)\//, priority: 2 },
            { name: 'records', test: /node_modules\/@warp-drive\//, priority: 2 },
            {
              name: (id, graph) => (id.includes('/node_modules/') && needs(START, id, graph) ? 'libraries' : null),
              priority: 1,
            },
            // One file for what the first screen needs and one for the rooms, which most users open the client for.
            { name: (id, graph) => (needs(START, id, graph) ? 'client' : null) },
            { name: (id, graph) => (needs(ROOMS, id, graph) ? 'rooms' : null) },
          ],
        },
      },
      // Only the record store's development checks use it. The bundler would keep it in the production build, too.
      treeshake: { moduleSideEffects: [{ test: /node_modules\/json-to-ast/, sideEffects: false }] },
      input:
        mode === 'production'
          ? { main: 'index.html' }
          : { main: 'index.html', tests: 'tests/index.html', gallery: 'tests/gallery/index.html' },
    },
  },
}));

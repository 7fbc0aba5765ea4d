import { createHash } from 'node:crypto';
import { relative, resolve } from 'node:path';
import { defineConfig, normalizePath } from 'vite';
import { extensions, ember } from '@embroider/vite';
import { babel } from '@rollup/plugin-babel';
import environment, { encode } from './config/environment.mjs';
import { groups } from './build/groups.mjs';
import { licences } from './build/licences.mjs';
import { anyFolder, componentStyles, earlyParts, fetchParts, modulePreload } from './build/parts.mjs';

/** Stops the build if its files import each other. One of them would run while the other is still empty. */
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

/** Names a class after its component's own name for it. The usual names are longer, and the first screen has hundreds. */
const nameClass = (name, file) =>
  `${name}_${createHash('sha256')
    .update(normalizePath(relative('.', file)))
    .digest('hex')
    .slice(0, 4)}`;

export default defineConfig(({ command, mode }) => ({
  css: { modules: { generateScopedName: nameClass } },
  resolve: {
    // All libraries share one copy of `debug`, so that one setting switches on the output of all.
    dedupe: ['debug'],
    // The development server can't prepare the JSON files of this library. Its bundle already contains them.
    alias:
      command === 'serve'
        ? { '@cantoo/pdf-lib': resolve('node_modules/@cantoo/pdf-lib/dist/pdf-lib.esm.js') }
        : { '@formatjs/icu-skeleton-parser': resolve('build/no-skeletons.mjs') },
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
    // In every mode but production, the test page and the gallery are built beside the client.
    rolldownOptions: {
      checks: { pluginTimings: false }, // it warns that compiling the templates is most of the work, which is normal
      output: { codeSplitting: { groups } },
      // Only the record store's development checks use this package. Otherwise the production build would contain it.
      treeshake: { moduleSideEffects: [{ test: /node_modules\/json-to-ast/, sideEffects: false }] },
      input:
        mode === 'production'
          ? { main: 'index.html' }
          : { main: 'index.html', tests: 'tests/index.html', gallery: 'tests/gallery/index.html' },
    },
  },
}));

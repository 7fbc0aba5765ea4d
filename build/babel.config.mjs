import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildMacros } from '@embroider/macros/babel';
import { setConfig } from '@warp-drive/core/build-config';

// Without this flag, the records' functions `reload`, `save` and `destroyRecord` send no request.
const store = { compatWith: '5.8', deprecations: { ENABLE_LEGACY_REQUEST_METHODS: true } };
const macros = buildMacros({ configure: (config) => setConfig(config, store) });

export default {
  plugins: [
    './keep-names.mjs',
    'ember-concurrency/async-arrow-task-transform',
    [
      '@babel/plugin-transform-typescript',
      { allExtensions: true, onlyRemoveTypeImports: true, allowDeclareFields: true },
    ],
    ['babel-plugin-ember-template-compilation', { transforms: macros.templateMacros }],
    [
      'module:decorator-transforms',
      { runtime: { import: fileURLToPath(import.meta.resolve('decorator-transforms/runtime-esm')) } },
    ],
    [
      '@babel/plugin-transform-runtime',
      { absoluteRuntime: dirname(fileURLToPath(import.meta.url)), useESModules: true, regenerator: false },
    ],
    ...macros.babelMacros,
  ],
  generatorOpts: { compact: false },
};

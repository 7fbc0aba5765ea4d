import js from '@eslint/js';
import { defineConfig, globalIgnores } from 'eslint/config';
import ember from 'eslint-plugin-ember/recommended';
import templates from 'eslint-plugin-ember/configs/template-lint-migration';
import prettier from 'eslint-config-prettier';
import ts from 'typescript-eslint';

export default defineConfig([
  globalIgnores(['dist', 'dist-*', 'public', 'node_modules']),
  js.configs.recommended,
  ember.configs.base,
  ember.configs.gts,
  prettier,
  {
    files: ['**/*.{ts,gts}'],
    extends: [ts.configs.recommendedTypeChecked, ember.configs.gts],
    languageOptions: {
      parser: ember.parser,
      parserOptions: { projectService: true, extraFileExtensions: ['.gts'], tsconfigRootDir: import.meta.dirname },
    },
    rules: {
      '@typescript-eslint/unbound-method': 'off', // `@action` binds the methods
      'ember/no-runloop': 'off', // the client uses the run loop's functions, such as `next` and `later`
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
    },
  },
  {
    files: ['**/*.gts'],
    extends: [templates],
    rules: {
      // A drag or a drawing begins when the pointer goes down, often on an element that is no control.
      'ember/template-no-invalid-interactive': 'off',
      'ember/template-no-pointer-down-event-binding': 'off',
      // These three rules are wrong here. They don't know `aria-description`, take a toolbar for a button, and refuse a
      // label around a field that has a name.
      'ember/template-no-nested-interactive': 'off',
      'ember/template-no-unsupported-role-attributes': 'off',
      'ember/template-require-input-label': 'off',
      'ember/template-no-builtin-form-components': 'off', // the kit's fields are made of these components
      // Dialogs have a `fieldset` with the role `presentation`, because it only disables the controls in it.
      'ember/template-no-invalid-role': 'off',
      'ember/template-require-media-caption': 'off', // all videos are live or silent, so they have no captions
      'ember/template-require-presentational-children': [
        'error',
        { additionalNonSemanticTags: ['b', 'i', 'DuruIconSvg'] },
      ],
    },
  },
  {
    files: ['tests/**/*.gts'],
    rules: { 'ember/template-no-inline-styles': 'off' },
  },
  {
    // The Node programs use requests and replies without checking their types. A missing field makes the request fail.
    files: ['peers/**/*.ts', 'scripts/**/*.ts', 'shells/**/*.ts', 'tests/flows/**/*.ts'],
    rules: {
      '@typescript-eslint/no-explicit-any': 'off',
      '@typescript-eslint/no-unsafe-argument': 'off',
      '@typescript-eslint/no-unsafe-assignment': 'off',
      '@typescript-eslint/no-unsafe-call': 'off',
      '@typescript-eslint/no-unsafe-member-access': 'off',
      '@typescript-eslint/no-unsafe-return': 'off',
      '@typescript-eslint/no-floating-promises': [
        'error',
        { allowForKnownSafeCalls: [{ from: 'package', package: 'node:test', name: ['test', 'before', 'after'] }] },
      ],
      'ember/avoid-leaking-state-in-ember-objects': 'off',
      'no-empty-pattern': 'off', // the test runner reads from this pattern which fixtures a test wants
    },
  },
  {
    // The functions that the host offers to the page return promises, so they are `async` even without an `await`.
    files: ['shells/desktop/**/*.ts'],
    rules: { '@typescript-eslint/require-await': 'off' },
  },
  {
    files: ['**/*.{js,mjs,cjs}'],
    languageOptions: {
      globals: { Buffer: 'readonly', URL: 'readonly', console: 'readonly', module: 'writable', process: 'readonly' },
    },
  },
  {
    files: ['peers/box/**/*.js'],
    languageOptions: {
      globals: {
        TextDecoder: 'readonly',
        VideoFrame: 'readonly',
        WebSocket: 'readonly',
        addEventListener: 'readonly',
        createImageBitmap: 'readonly',
        crypto: 'readonly',
        document: 'readonly',
        location: 'readonly',
        parent: 'readonly',
        requestAnimationFrame: 'readonly',
        setTimeout: 'readonly',
      },
    },
  },
  {
    files: ['shells/packaged/encoder.js'],
    languageOptions: {
      globals: { Event: 'readonly', MessageEvent: 'readonly', MutationObserver: 'readonly', document: 'readonly' },
    },
  },
  {
    files: ['shells/desktop/*-in-page.js'],
    languageOptions: {
      globals: {
        CustomEvent: 'readonly',
        EventTarget: 'readonly',
        addEventListener: 'readonly',
        location: 'readonly',
        navigation: 'readonly',
        setTimeout: 'readonly',
        top: 'readonly',
      },
    },
    // `bridge.ts` calls `giveHost`, and `keys.ts` calls `blockKeys`.
    rules: { 'no-unused-vars': ['error', { varsIgnorePattern: 'blockKeys|giveHost' }] },
  },
]);

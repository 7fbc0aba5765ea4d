import js from '@eslint/js';
import { defineConfig, globalIgnores } from 'eslint/config';
import ember from 'eslint-plugin-ember/recommended';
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
      '@typescript-eslint/unbound-method': 'off', // `@action` binds them
      'ember/no-runloop': 'off', // services tell of changes on its next turn, never in the middle of a render
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
    },
  },
  {
    files: ['**/*.{js,mjs,cjs}'],
    languageOptions: { globals: { process: 'readonly', console: 'readonly', module: 'writable', URL: 'readonly' } },
  },
]);

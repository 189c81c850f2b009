import { readdirSync, readFileSync } from 'node:fs';
import { mergeConfig } from 'vite';
import { defineConfig } from 'vitest/config';
import base, { extensions } from './vite.config.ts';

const setupFiles = ['test/freshStart.ts', 'test/oneRealm.ts', 'test/stillness.ts'];

/** Whoever opens a phone or draws a dialog needs the globals of a page, which take a while to make. */
const needsPage = (file: string): boolean =>
  file.endsWith('.tsx') || /from '(\.\.\/)+test\//.test(readFileSync(file, 'utf8'));
const testsIn = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.test\.tsx?$/.test(name))
    .map((name) => `${folder}/${name.replaceAll('\\', '/')}`);
const rules = ['src', 'phone', 'server'].flatMap(testsIn).filter((file) => !needsPage(file));

export default defineConfig((env) =>
  mergeConfig(base(env), {
    resolve: {
      mainFields: ['module', 'main'], // else CommonJS builds are taken, whose require() skips the alias
      alias: { '@mdi/js': '@mdi/js/commonjs/mdi.js' }, // Node.js reads it by itself: to transform 7,000 icons takes seconds
    },
    test: {
      silent: 'passed-only',
      testTimeout: 180_000, // a busy machine is no fault
      hookTimeout: 60_000,
      expect: { poll: { timeout: 20_000, interval: 10 } },
      isolate: false, // a process for each file takes longer than what most files test
      projects: [
        {
          extends: true,
          test: { name: 'rules', environment: 'node', include: rules, setupFiles: setupFiles.slice(0, 1) },
        },
        {
          extends: true,
          test: {
            name: 'scenarios',
            environment: 'jsdom',
            include: ['src/**/*.test.{ts,tsx}', 'phone/**/*.test.ts', 'server/**/*.test.ts', 'test/**/*.test.{ts,tsx}'],
            exclude: ['test/browser/**', ...rules],
            setupFiles,
          },
        },
      ],
      deps: {
        optimizer: {
          client: {
            enabled: true,
            rolldownOptions: { resolve: { extensions }, moduleTypes: { '.png': 'dataurl' } },
            include: [
              'react',
              'react/jsx-dev-runtime',
              'react-dom',
              'react-dom/client',
              'react-native-web',
              'react-native-paper',
              'react-native-safe-area-context',
            ],
          },
        },
      },
    },
  }),
);

import { mergeConfig } from 'vite';
import { defineConfig } from 'vitest/config';
import base, { extensions } from './vite.config.ts';

export default defineConfig((env) =>
  mergeConfig(base(env), {
    resolve: { mainFields: ['module', 'main'] }, // else CommonJS builds are taken, whose require() skips the alias
    test: {
      environment: 'jsdom',
      silent: 'passed-only',
      testTimeout: 60_000, // a busy machine is no fault
      hookTimeout: 60_000,
      expect: { poll: { timeout: 20_000, interval: 10 } },
      isolate: false, // a process for each file takes longer than what most files test
      setupFiles: ['test/freshStart.ts', 'test/oneRealm.ts', 'test/stillness.ts'],
      include: ['src/**/*.test.{ts,tsx}', 'phone/**/*.test.ts', 'server/**/*.test.ts', 'test/**/*.test.{ts,tsx}'],
      exclude: ['test/browser/**'],
      server: { deps: { inline: [/vector-icons/] } },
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

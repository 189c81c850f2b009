import { defineConfig } from 'vitest/config';

/** Screens, storage and everything else that only a real browser has, on the production build. */
export default defineConfig({
  test: {
    include: ['test/browser/**/*.test.ts'],
    globalSetup: 'test/browser/servePage.ts',
    testTimeout: 180_000, // two people who call each other take a tenth of it, and a busy machine is no fault
    hookTimeout: 60_000,
    expect: { poll: { timeout: 20_000 } },
    maxWorkers: 3, // each has a browser of its own
  },
});

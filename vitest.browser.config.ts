import { defineConfig } from 'vitest/config';

/** Screens, storage and everything else that only a real browser has, on the production build. */
export default defineConfig({
  test: {
    include: ['test/browser/**/*.test.ts'],
    globalSetup: 'test/browser/servePage.ts',
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 20_000 } }, // a busy machine is no fault
    maxWorkers: 3, // each has a browser of its own
  },
});

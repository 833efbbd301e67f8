import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['tests/journeys/**/*.test.ts'],
    globalSetup: 'tests/build.ts',
    setupFiles: 'tests/patience.ts',
    expect: { poll: { timeout: 20_000 } },
    testTimeout: 240_000, // the longest takes half a minute on a quiet machine
    hookTimeout: 120_000,
    maxWorkers: 4, // each runs a browser of several processes
  },
})

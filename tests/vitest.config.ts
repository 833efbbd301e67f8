import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['tests/journeys/**/*.test.ts'],
    css: { include: /\?raw$/ }, // Vitest empties style sheets, also those that travel as text.
    globalSetup: 'tests/build.ts',
    setupFiles: 'tests/wait-timeout.ts',
    expect: { poll: { timeout: 60_000 } },
    testTimeout: 240_000, // the longest takes half a minute on a quiet machine
    hookTimeout: 120_000,
    // Each worker runs a browser of several processes. Vitest starts the longest files first by itself.
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
  },
})

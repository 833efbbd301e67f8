import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { defineConfig } from 'vitest/config'
import { bundledScript } from './scripts/bundled-script.mjs'

/** Loads pdf-lib, which Node.js can't load into a VM context. */
const PDF_LIB_TEST = 'ui/reader/pdf-file/annotated-pdf.test.ts'

export default defineConfig({
  plugins: [bundledScript],
  test: {
    css: { include: /\?raw$/ }, // Vitest empties style sheets, also those that travel as text.
    setupFiles: 'tests/wait-timeout.ts',
    expect: { poll: { timeout: 60_000 } },
    // Some drive a real browser or start the agent several times, and all processors are busy.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    env: {
      // The host then finds its outside programs in the working folder, as under a development server.
      SIVU_DEV_SERVER: 'http://localhost:5173',
      SIVU_BUILTIN_PLUGINS: join(tmpdir(), 'sivu-no-builtin-plugins'),
      // The time makes it new, because process ids are given again.
      SIVU_USER_DATA: join(tmpdir(), `sivu-unit-tests-${process.pid}-${Date.now()}`),
    },
    projects: [
      {
        extends: true,
        test: {
          name: 'window',
          include: ['ui/**/*.test.{ts,tsx}'],
          exclude: [PDF_LIB_TEST],
          // Each file gets a VM context of its own, and several share a process. With a process for each file, loading
          // jsdom and the window's libraries took more time than the tests.
          pool: 'vmForks',
          setupFiles: ['tests/wait-timeout.ts', 'tests/browser-globals.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'host',
          include: ['{base,bridge,engines,main,locales,apps}/**/*.test.{ts,tsx}', PDF_LIB_TEST],
          globalSetup: 'scripts/host-programs.mjs',
        },
      },
    ],
  },
})

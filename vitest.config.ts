import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { defineConfig } from 'vitest/config'
import { bundledScript } from './scripts/bundled-script.mjs'

export default defineConfig({
  plugins: [bundledScript],
  test: {
    include: ['{base,bridge,engines,main,ui,locales,apps}/**/*.test.{ts,tsx}'],
    css: { include: /\?raw$/ }, // Vitest empties style sheets, also those that travel as text.
    globalSetup: 'scripts/host-programs.mjs',
    setupFiles: 'tests/wait-timeout.ts',
    expect: { poll: { timeout: 20_000 } },
    // Some drive a real browser, and all processors are busy.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    env: {
      // The host then finds its outside programs in the working folder, as under a development server.
      SIVU_DEV_SERVER: 'http://localhost:5173',
      SIVU_BUILTIN_PLUGINS: join(tmpdir(), 'sivu-no-builtin-plugins'),
      SIVU_USER_DATA: join(tmpdir(), `sivu-unit-tests-${process.pid}`),
    },
  },
})

// Runs the benchmarks and prints their figures.
import { buildIfChanged } from './build.mjs'
import { bundledScript } from './bundled-script.mjs'
import { root } from './project.mjs'
import { setUpFully } from './setup.mjs'

setUpFully()
buildIfChanged()
process.chdir(root)
/**
 * Imported here because a static import would load Vite before the setup and the build have run.
 */
const { runnerImport } = await import('vite')
await runnerImport('./tests/bench/index.ts', {
  configFile: false,
  logLevel: 'warn',
  plugins: [bundledScript],
})

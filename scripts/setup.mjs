// Installs everything that the project needs: npm packages and outside programs.
import { lock } from './lock.mjs'
import { installPackages } from './packages.mjs'
import { installPrograms, installTestPrograms } from './programs.mjs'
import { isProgram } from './project.mjs'
import { downloadSamples } from './samples.mjs'
import { packVideoRuntime } from './video-runtime.mjs'

/** Only what a user needs. */
export function setUp() {
  const release = lock()
  try {
    installPackages()
    installPrograms()
  } finally {
    release()
  }
}

/**
 * Also installs what tests and benchmarks need, such as programs that check our output and samples, and the video tool.
 */
export function setUpFully() {
  setUp()
  installTestPrograms()
  packVideoRuntime()
  downloadSamples()
}

if (isProgram(import.meta.url)) setUpFully()

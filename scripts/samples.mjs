// Real documents and recordings for tests and benchmarks. They are unpacked from Debian packages, never installed.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { findOnPath, updateDebianIndex } from './programs.mjs'
import { cacheFolder } from './project.mjs'

/** Tests find their files with `samplePath` of `tests/samples.ts`. */
const samplePackages = [
  ...['pocketsphinx-testdata', 'r-cran-rcpp', 'r-doc-pdf'],
  ...['debian-policy', 'debmake-doc', 'live-manual-epub'],
]

const samplesFolder = join(cacheFolder, 'samples')

export function downloadSamples() {
  const missing = samplePackages.filter((name) => !existsSync(join(samplesFolder, name)))
  if (!missing.length) return
  if (!findOnPath(['apt-get'])) {
    console.error(`Samples are missing: unpack each of Debian's ${missing.join(', ')} into ${samplesFolder}.`)
    return
  }
  console.log(`Downloading ${missing.join(', ')} with apt-get …`)
  updateDebianIndex()
  mkdirSync(samplesFolder, { recursive: true })
  for (const name of missing) unpackPackage(name)
}

function unpackPackage(name) {
  const cwd = mkdtempSync(join(samplesFolder, '.download-'))
  try {
    execFileSync('apt-get', ['download', '-qq', '-o', 'APT::Sandbox::User=root', name], { cwd })
    execFileSync('dpkg', ['-x', readdirSync(cwd)[0], 'files'], { cwd })
    renameSync(join(cwd, 'files'), join(samplesFolder, name))
  } finally {
    rmSync(cwd, { recursive: true, force: true })
  }
}

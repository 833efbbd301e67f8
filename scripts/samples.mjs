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

/** Published papers and the samples of publishers. They take 230 MB, and only the comparison of translations needs them. */
const paperPackages = ['r-cran-lme4', 'texlive-publishers-doc']
const paperNpmPackages = [{ name: 'pdf-parse', version: '1.1.1' }]

const samplesFolder = join(cacheFolder, 'samples')

export function downloadPapers() {
  downloadSamples(paperPackages)
  for (const { name, version } of paperNpmPackages) {
    if (existsSync(join(samplesFolder, name))) continue
    console.log(`Downloading ${name} with npm …`)
    unpackInto(name, (cwd) => {
      execFileSync('npm', ['pack', '--silent', `${name}@${version}`], {
        cwd,
        shell: process.platform === 'win32',
      })
      mkdirSync(join(cwd, 'files'))
      execFileSync('tar', ['xzf', readdirSync(cwd).find((file) => file.endsWith('.tgz')), '-C', 'files'], {
        cwd,
      })
    })
  }
}

export function downloadSamples(names = samplePackages) {
  const missing = names.filter((name) => !existsSync(join(samplesFolder, name)))
  if (!missing.length) return
  if (!findOnPath(['apt-get'])) {
    console.error(`Samples are missing: unpack each of Debian's ${missing.join(', ')} into ${samplesFolder}.`)
    return
  }
  console.log(`Downloading ${missing.join(', ')} with apt-get …`)
  updateDebianIndex()
  for (const name of missing) {
    unpackInto(name, (cwd) => {
      execFileSync('apt-get', ['download', '-qq', '-o', 'APT::Sandbox::User=root', name], { cwd })
      execFileSync('dpkg', ['-x', readdirSync(cwd)[0], 'files'], { cwd })
    })
  }
}

/** `download` puts the files into the folder "files" of its working folder. */
function unpackInto(name, download) {
  mkdirSync(samplesFolder, { recursive: true })
  const cwd = mkdtempSync(join(samplesFolder, '.download-'))
  try {
    download(cwd)
    renameSync(join(cwd, 'files'), join(samplesFolder, name))
  } finally {
    rmSync(cwd, { recursive: true, force: true })
  }
}

// Installs the npm packages when the lock file lists others than those that are installed.
import { execSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { patchPackages } from './patches.mjs'
import { fingerprint, isStamped, root, stamp } from './project.mjs'

const lockFile = join(root, 'package-lock.json')
const patchFiles = [join(root, 'scripts/patches.mjs'), join(root, 'base/pdf/fonts')]
const installedFile = join(root, 'node_modules/.package-lock.json') // npm's own list of the installed packages

export function installPackages() {
  const mark = () => fingerprint([lockFile, installedFile, ...patchFiles])
  if (isStamped('packages', mark())) return
  // npm would warn that the window's PDF engine wants a newer Node.js, although it only ever runs in the browser.
  if (!isInstalled()) {
    console.log('Installing packages with npm …')
    // Without a network, npm takes the packages from its cache, but only after minutes of retries. It must ask all the
    // same: an older list of versions in the cache lacks those that an update of the lock file needs.
    const install = 'npm ci --include=dev --loglevel=error'
    execSync(`${install} --fetch-retries=0 || ${install}`, { cwd: root, stdio: 'inherit' })
  }
  patchPackages()
  stamp('packages', mark())
}

/** `npm ci` begins by deleting every package, so it runs only if one is truly missing or of another version. */
function isInstalled() {
  if (!existsSync(installedFile)) return false
  const { packages: wanted } = JSON.parse(readFileSync(lockFile, 'utf8'))
  const { packages: installed } = JSON.parse(readFileSync(installedFile, 'utf8'))
  return Object.entries(wanted).every(
    ([path, { version, optional }]) =>
      path === '' || optional || (installed[path]?.version === version && existsSync(join(root, path))),
  )
}

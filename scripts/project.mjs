// Shared by the scripts: the paths of the project, and stamps that show whether files have changed since a step was
// done.
import { createHash } from 'node:crypto'
import { lstatSync, mkdirSync, readdirSync, readFileSync, realpathSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(import.meta.dirname)
export const cacheFolder = join(root, 'node_modules/.cache/sivu')

/** Turns off the bundler's report on its slow plugins, because users don't need it. */
export const bundlerChecks = { bundlerTimings: false }

export const projectVersion = () => JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version

/** Returns true when a script was started itself, and not imported by another one. */
export const isProgram = (url) => realpathSync(process.argv[1]) === fileURLToPath(url)

const stampPath = (name) => join(cacheFolder, `${name}.stamp`)

export function isStamped(name, mark) {
  try {
    return readFileSync(stampPath(name), 'utf8') === mark
  } catch {
    return false
  }
}

export function stamp(name, mark) {
  mkdirSync(dirname(stampPath(name)), { recursive: true })
  writeFileSync(stampPath(name), mark)
}

/**
 * Returns a hash that changes with any file below the paths. Links aren't followed. The hash uses sizes and times
 * instead of contents, so it only takes a few milliseconds.
 */
export function fingerprint(paths, isIncluded = () => true) {
  const hash = createHash('sha1')
  const add = (path) => {
    if (!isIncluded(path)) return
    const facts = lstatSync(path, { throwIfNoEntry: false })
    if (facts?.isDirectory()) for (const name of readdirSync(path).sort()) add(join(path, name))
    else hash.update(`${path} ${facts?.size} ${facts?.mtimeMs}\n`)
  }
  for (const path of paths) add(path)
  return hash.digest('hex')
}

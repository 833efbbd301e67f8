// Real files that nobody here wrote; `scripts/samples.mjs` lists their packages.
import { existsSync, readdirSync } from 'node:fs'
import { basename, join } from 'node:path'

const samplesFolder = join(import.meta.dirname, '../node_modules/.cache/sivu/samples')

/** Finds a file or folder by its name, anywhere in the package. */
export function samplePath(debianPackage: string, name: string): string {
  const folder = join(samplesFolder, debianPackage)
  if (!existsSync(folder)) throw new Error(`The samples of ${debianPackage} are missing: run "npm run setup"`)
  const paths = readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((path) => join(folder, path))
  const found = paths.find((path) => basename(path) === name && existsSync(path)) // Links may lead nowhere.
  if (!found) throw new Error(`${debianPackage} holds no ${name}`)
  return found
}

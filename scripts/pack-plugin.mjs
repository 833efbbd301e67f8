// Packs a plugin's folder into "<id>@<version>.zevar":  node scripts/pack-plugin.mjs FOLDER [OUTPUT_FOLDER]
import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { isProgram, root } from './project.mjs'

const programName = process.platform === 'darwin' ? '7za' : '7za.exe'
const sevenZip = join(root, 'resources/7zip', process.platform, process.arch, programName)

/** Returns the package's path. `level` is 7-Zip's compression level, from 0 (store) to 9. */
export async function packPlugin(folder, outputFolder = '.', { level = 5 } = {}) {
  const { pluginId, version, main } = JSON.parse(readFileSync(join(folder, 'manifest.json'), 'utf8'))
  if (!/^[A-Za-z0-9][\w-]*$/.test(pluginId ?? '') || !/^\d[\d.]*$/.test(version ?? ''))
    throw new Error('The manifest needs a pluginId of letters, digits, "-" and "_", and a version like 1.0.0')
  if (!main || !existsSync(join(folder, main)))
    throw new Error('The manifest names no main module that exists')

  mkdirSync(outputFolder, { recursive: true })
  const path = resolve(outputFolder, `${pluginId}@${version}.zevar`)
  const partial = `${path}.${process.pid}.partial`
  // The archive is not solid, so that the manifest can be read without unpacking what lies before it.
  const args = ['a', '-t7z', '-ms=off', `-mx=${level}`, '-x!*.zevar', partial, '.']
  try {
    await promisify(execFile)(sevenZip, args, { cwd: folder })
    renameSync(partial, path)
  } finally {
    rmSync(partial, { force: true })
  }
  return path
}

if (process.argv[1] && isProgram(import.meta.url)) {
  const [folder, outputFolder] = process.argv.slice(2)
  try {
    if (!folder) throw new Error('Usage: node scripts/pack-plugin.mjs FOLDER [OUTPUT_FOLDER]')
    console.log(await packPlugin(folder, outputFolder))
  } catch (error) {
    console.error(error.message)
    process.exitCode = 1
  }
}

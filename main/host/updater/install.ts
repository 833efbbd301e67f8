import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { extractArchive } from '../seven-zip'
import { ensureFolder, pathExists } from '../store/json-file'
import { READY_MARK, startScriptOf, versionFolder } from './installed-versions'
import { type Download, verifyDigest } from './releases'

/**
 * Returns the new version's folder. Checks the digest again, because the archive may have been in the cache for days.
 */
export async function unpackRelease({ path, version, sha512 }: Download): Promise<string> {
  await verifyDigest(path, sha512)
  const folder = versionFolder(version)
  const remove = () => rm(folder, { recursive: true, force: true })
  await remove()
  try {
    await ensureFolder(folder)
    await extractArchive(path, folder)
    await rm(join(folder, READY_MARK), { force: true }) // Only a successful start may create it.
    await checkRelease(folder, version)
    return folder
  } catch (error) {
    await remove()
    throw error
  }
}

/** Throws for a copy with another version than expected, because an older one would offer the same update again. */
async function checkRelease(folder: string, version: string) {
  if (!(await pathExists(startScriptOf(folder)))) throw new Error('The archive holds no copy of Sivu')
  const found = JSON.parse(await readFile(join(folder, 'package.json'), 'utf8')).version
  if (found !== version) throw new Error(`The archive holds version ${found} instead of ${version}`)
}

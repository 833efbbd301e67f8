// Installed updates lie in the user's data, each a whole copy of the project. The start script asks here before it
// loads anything else, so only what Node.js brings along may be imported.
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isNewerVersion } from '../../../base/versions'
import { resolveUserDataPath } from '../paths'

/** An empty file in the folder of a version that has once opened its window. */
export const READY_MARK = '.ready'

const versionsFolder = () => resolveUserDataPath('versions')

export const versionFolder = (version: string) => join(versionsFolder(), version)

export const startScriptOf = (folder: string) => join(folder, 'scripts/start.mjs')

/** The start script of the newest installed version, if that is newer than `version`. */
export function findNewerStartScript(version: string): string | undefined {
  const [newest] = installedVersions()
  return isNewerVersion(newest, version) && newest ? startScriptOf(versionFolder(newest)) : undefined
}

export const markAsInstalled = (folder: string) => writeFileSync(join(folder, READY_MARK), '')

/** Each takes hundreds of megabytes. The one before the newest stays: the update may have been started from it. */
export function removeOldVersions() {
  for (const version of installedVersions().slice(2)) rmSync(versionFolder(version), { recursive: true })
}

/** Holds the newest version that was tried and did not start. */
const failureMarkPath = () => join(versionsFolder(), '.failed')

export const markAsFailed = (folder: string) => writeFileSync(failureMarkPath(), basename(folder))

/** Only a later release may do better. */
export const hasFailed = (version: string): boolean =>
  existsSync(failureMarkPath()) && !isNewerVersion(version, readFileSync(failureMarkPath(), 'utf8'))

/** An installation takes minutes, so an older folder without its mark was left by a computer that lost its power. */
const MAX_INSTALLATION_MS = 24 * 3600 * 1000

export async function removeAbandonedVersions(): Promise<void> {
  const names = existsSync(versionsFolder()) ? await readdir(versionsFolder()) : []
  for (const folder of names.filter(isVersion).map(versionFolder)) {
    if (existsSync(join(folder, READY_MARK))) continue
    const { mtimeMs } = await stat(folder)
    if (Date.now() - mtimeMs > MAX_INSTALLATION_MS) await rm(folder, { recursive: true, force: true })
  }
}

const isVersion = (name: string) => /^\d+(\.\d+)*$/.test(name)

/** Newest first. */
function installedVersions(): string[] {
  const names = existsSync(versionsFolder()) ? readdirSync(versionsFolder()) : []
  return names
    .filter((name) => isVersion(name) && existsSync(join(versionFolder(name), READY_MARK)))
    .sort((one, other) => (isNewerVersion(one, other) ? -1 : 1))
}

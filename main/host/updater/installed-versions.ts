// Manages the installed updates, which are complete copies of the project in the user's data. The start script uses
// this module before the npm packages are installed, so it may not import any.
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isNewerVersion } from '../../../base/versions'
import { resolveUserDataPath } from '../paths'

/** The name of an empty file in the folder of each version that has opened its window at least once. */
export const READY_MARK = '.ready'

const versionsFolder = () => resolveUserDataPath('versions')

export const versionFolder = (version: string) => join(versionsFolder(), version)

export const startScriptOf = (folder: string) => join(folder, 'scripts/start.mjs')

/** Returns the start script of the newest installed version, if that is newer than `version`. */
export function findNewerStartScript(version: string): string | undefined {
  const [newest] = installedVersions()
  return isNewerVersion(newest, version) && newest ? startScriptOf(versionFolder(newest)) : undefined
}

export const markAsInstalled = (folder: string) => writeFileSync(join(folder, READY_MARK), '')

/** Keeps the newest version and the one before it, from which the update may have been started. */
export function removeOldVersions() {
  for (const version of installedVersions().slice(2)) rmSync(versionFolder(version), { recursive: true })
}

/** The file contains the last version that failed to start. */
const failureMarkPath = () => join(versionsFolder(), '.failed')

export const markAsFailed = (folder: string) => writeFileSync(failureMarkPath(), basename(folder))

/** Returns true for the version that failed to start, and for older ones. */
export const hasFailed = (version: string): boolean =>
  existsSync(failureMarkPath()) && !isNewerVersion(version, readFileSync(failureMarkPath(), 'utf8'))

/** An installation takes minutes, so an older folder without the mark was left behind, for instance by a power cut. */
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

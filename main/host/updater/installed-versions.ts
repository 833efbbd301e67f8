// Installed updates lie in the user's data, each a whole copy of the project. The start script asks here before it
// loads anything else, so only what Node.js brings along may be imported.
import { existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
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

/** Newest first. */
function installedVersions(): string[] {
  const names = existsSync(versionsFolder()) ? readdirSync(versionsFolder()) : []
  return names
    .filter((name) => /^\d+(\.\d+)*$/.test(name) && existsSync(join(versionFolder(name), READY_MARK)))
    .sort((one, other) => (isNewerVersion(one, other) ? -1 : 1))
}

import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { defaultLibraryPath, getAppPaths } from '../paths'

/**
 * Gives the calling test file its own user data with the folders of a first start, because test files run in parallel.
 */
export function ownUserData() {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-user-data-'))
  process.env.SIVU_USER_DATA = folder
  const { sivuData, aiPlugin } = getAppPaths()
  for (const path of [defaultLibraryPath(), sivuData.path, aiPlugin.path])
    mkdirSync(path, { recursive: true })
  afterAll(() => rmSync(folder, { recursive: true, force: true }))
}

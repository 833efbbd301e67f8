import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { defaultLibraryPath, getAppPaths } from '../paths'

/** Test files run side by side: gives the calling one user data of its own, with the folders of a first start. */
export function ownUserData() {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-user-data-'))
  process.env.SIVU_USER_DATA = folder
  const { sivuData, aiPlugin } = getAppPaths()
  for (const path of [defaultLibraryPath(), sivuData.path, aiPlugin.path])
    mkdirSync(path, { recursive: true })
  afterAll(() => rmSync(folder, { recursive: true, force: true }))
}

// Before the journeys: builds the application and gives them a copy, which a later build leaves alone.
import { execFileSync } from 'node:child_process'
import { cpSync, mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    applicationFolder: string
    userDataFolders: string
  }
}

export default function prepareJourneys(project: TestProject) {
  execFileSync(process.execPath, ['scripts/build.mjs'], { stdio: 'inherit' })
  const application = mkdtempSync(resolve('node_modules/.cache/sivu/journeys-')) // In this place it finds its packages.
  cpSync('dist', application, { recursive: true })
  const userData = mkdtempSync(join(tmpdir(), 'sivu-journeys-'))
  project.provide('applicationFolder', application)
  project.provide('userDataFolders', userData)
  return async () => {
    for (const folder of [application, userData])
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

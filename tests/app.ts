// Runs the built application with user data of its own and drives its real window.
//
//   test('a new folder is stored', async () => {
//     const app = await startApp()
//     await app.page.getByRole('button', { name: 'New Folder' }).click()
//     await expect.poll(() => app.readJson('Sivu.library/folder.json')).toHaveLength(1)
//   })
//
// `app.page` is a page of Playwright, which waits by itself until there is what it shall click or read.
// An application ends with the test that started it. A start is expensive: tests that need no restart use `shareApp`.
// When a test fails, what its applications printed follows, and pictures of their windows are kept.
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, inject, onTestFinished, TestRunner } from 'vitest'
import { type AnyStoredDocument, writeLibrary } from './pdf-library'
import { RunningApp, type StartOptions } from './running-app'

export { NORMAL_MODE } from './running-app'

/**
 * Resolves once the main window has loaded its stores. `userData` is the folder of an earlier start; else a new one.
 * `documents` are in the library from the start, which is much faster than importing them.
 * `builtinPlugins` is a folder of built-in plugin packages, or "real" for the application's own; by default there are none.
 */
export async function startApp({
  userData = mkdtempSync(join(inject('userDataFolders'), 'data-')),
  documents,
  builtinPlugins = join(userData, 'no-builtin-plugins'),
  ...options
}: StartOptions & {
  userData?: string
  documents?: AnyStoredDocument[]
  builtinPlugins?: string
} = {}): Promise<RunningApp> {
  if (documents) writeLibrary(userData, documents)
  const HOME = join(inject('userDataFolders'), 'home')
  mkdirSync(HOME, { recursive: true })
  const env = { HOME, SIVU_BUILTIN_PLUGINS: builtinPlugins === 'real' ? '' : builtinPlugins, ...options.env }
  const app = new RunningApp(inject('applicationFolder'), userData, { ...options, env })
  const test = TestRunner.getCurrentTest()
  if (test) {
    onTestFinished(async () => {
      if (test.result?.state === 'fail') await app.report(test.name)
      await app.stop()
    })
  }
  await app.open()
  return app
}

/** Starts another installation, whose only workspace is the library of the first. */
export function startBeside(library: string): Promise<RunningApp> {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'data-'))
  const folder = join(userData, 'SivuData/workspace')
  mkdirSync(folder, { recursive: true })
  const workspace = { workspaceId: 'beside', name: 'Shared', path: library, isCurrent: true }
  writeFileSync(join(folder, 'workspace.json'), JSON.stringify([workspace]))
  return startApp({ userData })
}

/** One application for all tests of a file. Call it at the top of the file, and the returned function inside a test. */
export function shareApp(options?: Parameters<typeof startApp>[0]): () => RunningApp {
  let app: RunningApp
  beforeAll(async () => {
    app = await startApp(options)
  })
  beforeEach(({ task, onTestFailed }) => onTestFailed(() => app.report(task.name)))
  afterAll(() => app?.stop())
  return () => app
}

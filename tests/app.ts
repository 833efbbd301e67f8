// Runs the built application with user data of its own and drives its real window.
//
//   test('a new folder gets its name', async () => {
//     const app = await startApp()
//     await app.page.getByRole('button', { name: 'New folder' }).click()
//     await app.page.keyboard.type('Papers')
//     await expect.poll(() => app.readJson('SivuData/folders.json')).toMatchObject([{ name: 'Papers' }])
//   })
//
// `app.page` is a page of Playwright, which waits by itself until there is what it shall click or read.
// An application ends with the test that started it. One for a whole file starts in `beforeAll`, and `afterAll` calls
// its `stop`. When a test fails, what its applications printed follows, and pictures of their windows are kept.
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { inject, onTestFinished, TestRunner } from 'vitest'
import { RunningApp, type StartOptions } from './running-app'

/** Answers once the main window has loaded its stores. `userData` is the folder of an earlier start; else a new one. */
export async function startApp({
  userData = mkdtempSync(join(inject('userDataFolders'), 'data-')),
  ...options
}: StartOptions & { userData?: string } = {}): Promise<RunningApp> {
  const app = new RunningApp(inject('applicationFolder'), userData, options)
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

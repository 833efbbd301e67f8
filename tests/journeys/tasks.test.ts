// The queue of background tasks, with the real engines. Only the AI service and the video site are local.
import { execFileSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { mapValues } from 'es-toolkit'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import type { FileTaskState } from '../../ui/common/task-types'
import { startApp } from '../app'
import { dropFiles } from '../drop-files'
import { fixturePdf } from '../pdf-library'
import { startFileServer } from '../plugins/file-server'
import { newFolder } from '../plugins/plugin-page'
import type { RunningApp } from '../running-app'
import { startChatService } from '../stand-ins/start-chat-service'
import { showTasks } from '../steps/tasks'
import { storesOf } from '../window-stores'

/** Engines start a process for each job, on a machine that may be busy. */
const JOB = { timeout: 200_000 }
const paper = fixturePdf('paper')

/**
 * The file holds pairs of a key and a task, and only the tasks are returned, in stored order.
 */
const storedTasks = (app: RunningApp) =>
  (app.readJson('Sivu.library/batchTasks.json') as [string, FileTaskState][]).map(([, task]) => task)
/**
 * The exact name keeps "two" from also finding "two.pdf".
 */
const taskCard = (page: Page, name: string) => page.getByRole('article', { name, exact: true })

async function chooseInMenu(page: Page, name: string, entry: string) {
  await taskCard(page, name).getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: entry }).click()
  await page.getByRole('menu').waitFor({ state: 'hidden' }) // While the menu fades, its entries would be found beside those of the next one.
}

async function openBatchDialog(page: Page) {
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Batch Processing' }).click()
  return page.getByRole('dialog', { name: 'Batch Processing' })
}

/**
 * Adds a service that is too slow to finish and a second workspace to switch to. The page is then
 * reloaded, so the window starts with both of them.
 */
async function addSlowServiceAndWorkspace(page: Page, serviceUrl: string) {
  const other = join(newFolder(), 'Study')
  mkdirSync(other)
  // The function runs in the page and cannot see the variables of the test, so the address and the
  // folder are passed in.
  await page.evaluate(
    async ([url, path]) => {
      const models = [{ id: 'plain+pace-0.1' }] // No translation ends before it is cancelled.
      await SIVU.agent.createService({ name: 'My Service', apiKey: 'key', sdkBaseURL: url, models })
      await SIVU.workspace.saveWorkspace({
        workspaceId: 'study',
        name: 'Study',
        path,
        icon: '',
        describe: '',
        isCurrent: false,
      })
    },
    [serviceUrl, other] as const,
  )
  await page.reload()
}

test('a library file and two dropped PDFs of one folder are converted, and each result opens', async () => {
  const outside = newFolder()
  // The third file has the content of a PDF but a name ending in .zip, and it has to be refused.
  const dropped = ['one.pdf', 'two.pdf', 'notes.zip'].map((name) => join(outside, name))
  for (const path of dropped) copyFileSync('tests/fixtures/paper.pdf', path)
  const bundle = join(outside, 'bundle.zip')
  const app = await startApp({ builtinPlugins: 'real', documents: [paper], dialogs: [bundle] })
  const { page } = app

  const dialog = await openBatchDialog(page)
  await dialog.getByText('to Markdown', { exact: true }).click()
  await dialog.getByRole('checkbox', { name: 'paper' }).check()
  await dropFiles(dialog.getByRole('region', { name: 'PDFs to Convert' }), dropped)
  await page.getByText('Current task only supports PDF files.').waitFor()
  await dialog.getByRole('button', { name: 'Convert to Markdown' }).click()
  await showTasks(page, 'Completed')
  // One library file and two accepted files make three tasks.
  await expect.poll(() => page.getByRole('article').count(), JOB).toBe(3)

  // Results of files outside the library go beside them, each into a folder with its own name.
  // Files from the same folder therefore do not overwrite each other.
  for (const name of ['one', 'two'])
    expect(readFileSync(join(outside, 'sivu_pdf_parse', name, 'full.md'), 'utf8')).toMatch(/^#/m)
  // The list has a single entry, so the dropped files were not added to the library. The result of
  // the library file is stored with a relative path.
  expect(app.readJson('Sivu.library/file.json')).toMatchObject([{ parseData: { isAbsPath: false } }])
  await chooseInMenu(page, 'paper', 'Export Markdown')
  await expect.poll(() => existsSync(bundle)).toBe(true)
  await chooseInMenu(page, 'two.pdf', 'Delete Task')
  // Tasks for outside files keep the ending in their names, unlike the library file.
  await expect.poll(() => storedTasks(app).map(({ fileData }) => fileData.name)).toEqual(['paper', 'one.pdf'])
  await taskCard(page, 'paper').click()
  await expect.poll(() => page.url()).toContain('pdf-reader/paper')

  const edited = join(outside, 'sivu_pdf_parse/one/full.md')
  // The changed text acts as a marker: a second conversion would overwrite it.
  writeFileSync(edited, 'Corrected by hand')
  const again = await openBatchDialog(page)
  await again.getByText('to Markdown', { exact: true }).click()
  // Only one.pdf is dropped this time, so the question must count one converted file.
  await dropFiles(again.getByRole('region', { name: 'PDFs to Convert' }), dropped.slice(0, 1))
  await again.getByRole('button', { name: 'Convert to Markdown' }).click()
  const question = page.getByRole('dialog', { name: 'Convert again?' })
  await question.getByText(/already converted: 1/).waitFor()
  await question.getByRole('button', { name: 'Cancel' }).click()
  expect(readFileSync(edited, 'utf8')).toBe('Corrected by hand')
})

test('declining a workspace switch keeps a translation running, and after a kill it is listed as cancelled', async () => {
  const service = await startChatService()
  onTestFinished(() => void service.stop())
  const app = await startApp({ builtinPlugins: 'real', documents: [paper] })
  const { page } = app
  await addSlowServiceAndWorkspace(page, service.url)

  const dialog = await openBatchDialog(page)
  await dialog.getByRole('button', { name: 'Select All' }).click()
  await dialog.getByRole('button', { name: 'Translate 1 files' }).click()
  // The number in the link counts the running tasks, so this waits for the translation to be
  // queued.
  await page.getByRole('link', { name: 'Tasks 1' }).waitFor()
  await page.getByRole('button', { name: 'Bench', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Study' }).click()
  // The switch is declined, and the task must still be listed as in progress.
  await page.getByRole('dialog', { name: 'Switch Workspace' }).getByRole('button', { name: 'Cancel' }).click()
  await showTasks(page, 'In Progress')
  await chooseInMenu(page, 'paper', 'Cancel Task')
  await showTasks(page, 'Failed')
  await taskCard(page, 'paper').getByText('Cancelled').waitFor()
  // The task is started again, so that the kill hits it while it is stored as pending or
  // processing.
  await chooseInMenu(page, 'paper', 'Retry Task')
  await expect.poll(() => storedTasks(app)[0]?.status).toMatch(/pending|processing/)
  // SIGKILL leaves the app no chance to write a final state. The next start has to turn the
  // unfinished task into a cancelled one by itself.
  app.host.kill('SIGKILL')
  await app.stop()

  const again = await startApp({ builtinPlugins: 'real', userData: app.userData })
  await showTasks(again.page, 'Failed')
  await taskCard(again.page, 'paper').getByText('Cancelled').waitFor()
  // Neither the cancelled run nor the killed one may leave a translation behind.
  expect(existsSync(join(app.userData, 'Sivu.library/pdf/paper/translates.json'))).toBe(false)
})

test('tasks are cancelled together and by a confirmed switch, and deleted together', async () => {
  const service = await startChatService()
  onTestFinished(() => void service.stop())
  // The same paper is put into the library under three names, which gives three independent tasks.
  const documents = ['one', 'two', 'three'].map((name) => ({ ...paper, name }))
  const app = await startApp({ builtinPlugins: 'real', documents })
  const { page } = app
  await addSlowServiceAndWorkspace(page, service.url)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  // Gives the error code where there is one and the status otherwise, so a cancelled task shows as
  // "canceled" and a finished one would show as "completed".
  const outcomes = () => storedTasks(app).map(({ status, result }) => result?.errorCode ?? status)

  const dialog = await openBatchDialog(page)
  await dialog.getByRole('button', { name: 'Select All' }).click()
  await dialog.getByRole('button', { name: 'Translate 3 files' }).click()
  await showTasks(page, 'In Progress')
  await press('Batch Mode')
  for (const name of ['one', 'two']) await page.getByRole('checkbox', { name }).check()
  await press('Batch Cancel')
  // Two of the three tasks are cancelled, so the count drops to one.
  await page.getByRole('link', { name: 'Tasks 1' }).waitFor()

  // The last task has to be running already, so that the switch interrupts real work.
  await taskCard(page, 'three').getByRole('progressbar').waitFor()
  await press('Bench')
  await page.getByRole('menuitem', { name: 'Study' }).click()
  await press('Confirm')
  // The button carries the name of the current workspace, so finding it means that the switch is
  // done. The click also opens the menu for the way back.
  await press('Study')
  // There is no poll here: the cancelled state must already be stored in the old workspace when
  // the new one is shown.
  expect(outcomes()).toEqual(['canceled', 'canceled', 'canceled'])
  await page.getByRole('menuitem', { name: 'Bench' }).click()
  await page.getByRole('button', { name: 'Bench', exact: true }).waitFor()

  await showTasks(page, 'Failed')
  await taskCard(page, 'three').getByText('Cancelled').waitFor()
  await press('Select all')
  await press('Batch Delete')
  // Deleting removes the tasks from the stored file as well, not just from the page.
  await expect.poll(outcomes).toEqual([])
})

test('a failed second translation keeps the first, and its retries request no text twice', async () => {
  const service = await startChatService()
  onTestFinished(() => void service.stop())
  const app = await startApp({ builtinPlugins: 'real', documents: [paper] })
  const stores = await storesOf(app.page)
  // Creates the task through the stores of the window, without the dialog, so the test can choose
  // language and model. The language is part of the id: "ja" gives "ja-my-service-PDF2ZH", and the
  // two translations of the paper stay apart.
  const translate = (targetLang: string, model: string) =>
    stores.evaluate(
      ({ pluginStore, dataStore }, options) => {
        const translateId = `${options.targetLang}-my-service-PDF2ZH`
        const config = { ...options, provider: 'my-service', translatePlugin: 'PDF2ZH', translateId }
        pluginStore.createBatchTask({ type: 'translate', files: dataStore.originFileData, config })
      },
      { targetLang, model },
    )
  const statuses = () => storedTasks(app).map(({ status }) => status)
  const storedKeys = () => [
    ...new Map(app.readJson('Sivu.library/pdf/paper/translates.json') as [string, unknown][]).keys(),
  ]
  await app.page.evaluate(async (sdkBaseURL) => {
    const models = [{ id: 'plain' }, { id: 'plain+fail-at-2' }]
    await SIVU.agent.createService({ name: 'My Service', apiKey: 'key', sdkBaseURL, models })
  }, service.url)

  await translate('zh_cn', 'plain')
  await expect.poll(statuses, JOB).toEqual(['completed'])
  // Counts how often each text was requested during one complete translation, as the measure for
  // the end of the test.
  const once = await service.translated()
  await translate('ja', 'plain+fail-at-2')
  await expect.poll(statuses, JOB).toEqual(['completed', 'failed'])
  // The failed run adds no entry of its own and leaves the finished translation alone.
  expect(storedKeys()).toEqual(['zh_cn-my-service-PDF2ZH'])

  // The three calls follow each other without waiting for the cancellation. The last retry must
  // win, and the late end of the cancelled run must not stop it.
  await stores.evaluate(({ pluginStore }, batchId) => {
    pluginStore.retryFileTask(batchId)
    void pluginStore.cancelFileTask(batchId)
    pluginStore.retryFileTask(batchId)
  }, 'paper-ja-my-service-PDF2ZH')
  await expect.poll(statuses, JOB).toEqual(['completed', 'completed'])
  expect(storedKeys()).toEqual(['zh_cn-my-service-PDF2ZH', 'ja-my-service-PDF2ZH'])
  // Two languages need each text twice. A text counted once after the first translation must now
  // stand at 2, and a 3 would mean that a retry had asked again for something already translated.
  expect(await service.translated()).toEqual(mapValues(once, (count) => 2 * count))
})

test('a video link becomes a document, and a dead link shows the reason', async () => {
  const site = newFolder()
  // Makes a clip of one second in a single colour, which the page below shows as its video.
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'color=size=64x64:duration=1',
    join(site, 'clip.mp4'),
  ])
  writeFileSync(join(site, 'talk.html'), '<title>A talk</title><video src="clip.mp4"></video>')
  const server = await startFileServer(site)
  onTestFinished(server.stop)
  const app = await startApp({ builtinPlugins: 'real', documents: [] })
  const { page } = app

  const link = `${server.url}/talk.html`
  // The blank entry and the comma at the end are empty places around two real links. The second
  // link points to a page that the server does not have.
  await page.getByRole('textbox', { name: 'Parse Links' }).fill(`${link}, ,${server.url}/gone.html,`)
  await page.getByRole('button', { name: 'Parse', exact: true }).click()
  await page.getByText('Batch task created').waitFor()
  await showTasks(page, 'Failed')
  // The card must name the reason, which is the 404 from the server.
  await page.getByRole('article').getByText(/404/).waitFor(JOB)
  await showTasks(page, 'Completed')
  await page.getByRole('article', { name: /^A talk/ }).waitFor(JOB)
  // The dead link has added no document. The record keeps the address of the page and not that of
  // the clip in it.
  expect(app.readJson('Sivu.library/file.json')).toMatchObject([{ classify: 'media', link }])
})

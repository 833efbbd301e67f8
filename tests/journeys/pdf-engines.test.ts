// Converting and translating a real paper with the built-in engines.
import { copyFileSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { makeScan } from '../../engines/common/pages/testing/make-pdf'
import { startApp } from '../app'
import { ENGINE_WAIT } from '../pdf-translating'
import { jobProcesses } from '../plugins/engine-calls'
import { addTranslationService, convertPdf, translatePdf } from '../plugins/pdf-calls'
import { newFolder, openPluginPage, openScreen } from '../plugins/plugin-page'
import { isRunning } from '../processes'
import { samplePath } from '../samples'
import { startChatService } from '../stand-ins/start-chat-service'

/**
 * Both tests that translate share this service and its log. The repeated translation looks at the
 * first entry of the log and at the counts of all texts, so no earlier test may send requests to
 * the service.
 */
const service = await startChatService()
afterAll(() => service.stop())

function copyOfPaper(): string {
  const path = join(newFolder(), 'paper.pdf')
  copyFileSync(samplePath('r-cran-rcpp', 'Rcpp-introduction.pdf'), path)
  return path
}

const filesBeside = (path: string) =>
  readdirSync(dirname(path), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ name }) => name)

test('a two-column paper and a scan of it become Markdown in reading order', async () => {
  const app = await startApp({ builtinPlugins: 'real' })
  const paper = copyOfPaper()
  // [\s\S]* also spans line breaks, so each piece must come somewhere after the one before it.
  // Text read straight across the two columns would mix the pieces and break the order.
  const order = /# Introduction[\s\S]*Background[\s\S]*builds and expands[\s\S]*# First Steps with/
  expect(await convertPdf(app, paper, { pageRanges: [[1, 2]] })).toMatch(order)
  expect(await convertPdf(app, await makeScan(join(newFolder(), 'scan.pdf'), paper))).toMatch(order)
})

test('a repeated translation requests only missing texts, and its result can be searched', async () => {
  const app = await startApp({ builtinPlugins: 'real' })
  await addTranslationService(app, service.url)
  await openPluginPage(app.page)
  await openScreen(app.page, 'PDF translation')
  await app.page.getByRole('textbox', { name: 'Instructions for the model' }).fill('Be formal.')
  // Leaving the field comes before the check of the stored settings. A translation that started
  // before they contain the text would send its requests without these instructions.
  await app.page.keyboard.press('Tab')
  await expect
    .poll(() => app.page.evaluate(() => SIVU.plugin.getPluginsConfig().then(JSON.stringify)))
    .toContain('Be formal.')

  const paper = copyOfPaper()
  // The first run must fail and the second must use the same copy and model, since only what the
  // first run has kept can spare requests in the second.
  await expect(translatePdf(app, paper, { model: 'fail-at-4' })).rejects.toThrow('the service is down')
  const { single } = await translatePdf(app, paper, { model: 'fail-at-4' })
  // The values count the requests for each text. The set is {1} only if every text was requested
  // exactly once: a repeated text would add 2, and a service that saw nothing would give an empty
  // set.
  expect(new Set(Object.values(await service.translated()))).toEqual(new Set([1])) // No text was requested again.
  const [request] = await service.log()
  expect(request?.body?.messages?.at(-1)?.content).toContain('Be formal.')
  await app.stop()

  const { page } = await startApp({ documents: [{ name: 'translated', pdf: readFileSync(single) }] })
  await page.getByRole('article').click()
  await page.frameLocator('iframe').locator('.page canvas').first().waitFor()
  await page.keyboard.press('Control+f')
  await page.locator('.find-popup input:focus').fill('译：First Steps with Rcpp')
  // The \b after the last 1 refuses a larger total: "1 / 1" matches, "1 / 12" does not. The
  // translated heading must therefore be found exactly once.
  await expect.poll(() => page.locator('.find-popup').innerText()).toMatch(/1\s*\/\s*1\b/)
})

test('cancelled jobs and those whose host is killed leave no process and no partial file', async () => {
  const app = await startApp({ builtinPlugins: 'real' })
  await addTranslationService(app, service.url)
  const paper = copyOfPaper()
  async function startJobs() {
    // The wait below expects exactly three requests, so those of an earlier round have to go
    // first.
    await service.clearLog()
    // allSettled never rejects. A job that fails while the test is still waiting for others, or
    // after the host was killed, causes no unhandled rejection.
    const outcomes = Promise.allSettled([
      convertPdf(app, paper, { isOcr: true, signalId: 'conversion' }),
      translatePdf(app, paper, { model: 'slow', signalId: 'translation' }),
    ])
    await expect.poll(async () => (await service.log()).length, ENGINE_WAIT).toBe(3)
    await expect.poll(() => jobProcesses(app).length, ENGINE_WAIT).toBeGreaterThanOrEqual(2)
    // The promise is wrapped in an object on purpose. If it were returned directly, awaiting
    // startJobs would also wait for both jobs to end, and there would be nothing left to cancel or
    // kill.
    return { outcomes, processes: jobProcesses(app) }
  }

  const { outcomes } = await startJobs()
  await app.page.evaluate(() => SIVU.plugin.cancelLocalParsePdf('PDF2MD', 'conversion'))
  await app.page.evaluate(() => SIVU.plugin.stopTranslate('PDF2ZH', 'translation'))
  expect(await outcomes).toMatchObject(
    Array(2).fill({ reason: { message: expect.stringContaining('Cancelled') } }),
  )
  await expect.poll(() => jobProcesses(app)).toEqual([])
  await expect.poll(async () => (await service.log()).filter(({ end }) => end === 'open')).toEqual([])

  const { processes } = await startJobs()
  app.host.kill('SIGKILL')
  await app.ended
  // The list was taken while the jobs ran. After the kill, each process of that list is asked for
  // by itself.
  await expect.poll(() => processes.filter(isRunning)).toEqual([])
  // Files at any depth below the folder count, so a partial result in a subfolder would show up
  // too.
  expect(filesBeside(paper)).toEqual(['paper.pdf'])
})

// Dialogues whose plugin fails, hangs or ignores a cancel. The probe speaks in tones, one for each voice.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { range } from 'es-toolkit'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { readProcessOutput } from '../../main/platform'
import type { FileTaskState } from '../../ui/common/task-types'
import { startApp } from '../app'
import { installProbe } from '../plugins/pack-probe'
import { newFolder } from '../plugins/plugin-page'
import type { RunningApp } from '../running-app'

const JOB = { timeout: 60_000 }
/**
 * Two pitches that are far apart, so that the sound alone tells which voice spoke a paragraph.
 */
const voices = [300, 900].map((hertz) => ({ value: `sine-${hertz}`, label: `${hertz} hertz` }))

async function openDialogue(text: string) {
  // The probe has to be in the user data before the app starts with it.
  const userData = newFolder()
  installProbe(userData, { category: 'tts', voices })
  const app = await startApp({ userData })
  const { page } = app
  await page.getByRole('button', { name: 'Text-to-Speech' }).click()
  await page.getByRole('textbox', { name: 'Text to read aloud' }).click()
  await page.keyboard.insertText(text)
  await page.getByRole('switch', { name: 'Dubbing Mode' }).click()
  await page.getByRole('textbox', { name: 'File Name' }).fill('Same name')
  return app
}

/**
 * The settings replace what the probe had before, so an empty object makes it speak normally
 * again.
 */
const setUpProbe = (page: Page, settings: object) =>
  page.evaluate((probe) => SIVU.plugin.setPluginsConfig({ Probe: probe }), settings)
const generate = (page: Page) => page.getByRole('button', { name: 'Generate' }).click()
/**
 * The file holds pairs, and the task is the second part of each.
 */
const storedTasks = (app: RunningApp) =>
  (app.readJson('Sivu.library/batchTasks.json') as [string, FileTaskState][]).map(([, task]) => task)
/**
 * An error code takes precedence, so a task shows its plain status only when its result has none.
 */
const outcomes = (app: RunningApp) =>
  storedTasks(app).map(({ status, result }) => result?.errorCode ?? status)
const temporaryFiles = (app: RunningApp) => readdirSync(join(app.userData, 'temp/tts'))

/** Returns the tone in the middle of each second, in hertz. */
async function tonesIn(app: RunningApp, { result }: FileTaskState): Promise<number[]> {
  const path = join(app.userData, 'Sivu.library', String(result?.audioPath))
  // The sound is decoded to raw 16-bit samples, 8000 a second, which the steps below count on.
  const raw = await readProcessOutput('ffmpeg', [
    '-v',
    'error',
    '-i',
    path,
    '-ar',
    '8000',
    '-f',
    's16le',
    '-',
  ])
  // The copy has a buffer of its own that begins with the first sample, while the output of a
  // process may be a view into a larger one.
  const samples = new Int16Array(new Uint8Array(raw).buffer)
  return range(Math.round(samples.length / 8000)).map((second) => {
    // Only the half second in the middle is measured, 4000 samples, which keeps clear of the
    // change from one voice to the next.
    const middle = samples.slice(second * 8000 + 2000, second * 8000 + 6000)
    // A tone crosses zero twice in each wave, so in half a second the crossings equal its hertz:
    // 300 hertz gives about 300. The first sample has none before it and is skipped.
    const crossings = middle.filter((sample, at) => at && sample >= 0 !== (middle[at - 1] ?? 0) >= 0)
    return Math.round(crossings.length / 100) * 100
  })
}

test('a retry speaks only the missing paragraphs, and an edited text becomes a second document', async () => {
  const app = await openDialogue('One.\nTwo.\nThree.')
  const { page } = app
  // Only the third paragraph fails, so the first two are already spoken when the task is retried.
  await setUpProbe(page, { fail: 'No credit left', only: 'Three.' })
  await generate(page)
  await expect.poll(() => outcomes(app), JOB).toEqual(['failed'])
  // The text is edited after the failure, so generating again makes a second task, while the
  // failed one keeps its old text for the retry.
  await page.getByRole('textbox', { name: 'Paragraph 1' }).fill('Four.')
  await setUpProbe(page, {})
  await generate(page)
  await page.getByRole('link', { name: /^Tasks/ }).click()
  await page.getByRole('tab', { name: /^Failed/ }).click()
  await page.getByText('Generation failed for segment 3: No credit left').waitFor()
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Retry Task' }).click()

  await expect.poll(() => outcomes(app), JOB).toEqual(['completed', 'completed'])
  const spoken = join(app.userData, 'integration/Probe/spoken.txt')
  const texts = readFileSync(spoken, 'utf8').trim().split('\n')
  // The first run asks for One, Two and Three, the edited text for Four, Two and Three, and the
  // retry for Three alone, which makes seven. Sorting removes the order in which they were spoken.
  expect(texts.toSorted()).toEqual(['Four.', 'One.', 'Three.', 'Three.', 'Three.', 'Two.', 'Two.'])
  const tasks = storedTasks(app)
  // Each paragraph lasts about a second and the voices alternate, so a retried paragraph in the
  // wrong place or voice would change this list.
  expect(await Promise.all(tasks.map((task) => tonesIn(app, task)))).toEqual([
    [300, 900, 300],
    [300, 900, 300],
  ])
  expect(tasks.map(({ fileData }) => fileData.name)).toEqual(['Same name', 'Same name (2)'])
  expect(temporaryFiles(app)).toEqual([])
})

test('a cancelled dialogue leaves no document and no files, even when the plugin ignores the cancel', async () => {
  const app = await openDialogue('One.\nTwo.')
  const { page } = app
  // The probe itself reports the jobs it still holds, so the test sees whether a cancel has
  // reached the plugin.
  const jobs = async () => {
    const { data } = (await page.evaluate(() => SIVU.plugin.exec('Probe', 'describe', {}))) as {
      data: { jobs: string[] }
    }
    return data.jobs
  }
  const cancel = async () => {
    await page.getByRole('link', { name: /^Tasks/ }).click()
    await page.getByRole('tab', { name: /^In Progress/ }).click()
    await page.getByRole('button', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: 'Cancel Task' }).click()
  }
  // The second paragraph is held, so the task cannot finish before it is cancelled.
  await setUpProbe(page, { hold: true, only: 'Two.' })
  await generate(page)
  await expect.poll(jobs, JOB).toHaveLength(1)
  await cancel()
  await expect.poll(jobs).toEqual([])

  await setUpProbe(page, { hold: true, only: 'Two.', ignoresCancel: true })
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Text-to-Speech' }).click()
  await generate(page)
  await expect.poll(jobs, JOB).toHaveLength(1)
  await cancel()
  // The task counts as cancelled although the plugin still holds its job, so the app does not wait
  // for the plugin to agree.
  await expect.poll(() => outcomes(app)).toEqual(['canceled', 'canceled'])
  const [signalId] = await jobs()
  // The held job is let go only now and ends after its task was cancelled. Its late result must
  // not become a document or stay behind as a file.
  await page.evaluate((id) => SIVU.plugin.exec('Probe', 'release', { signalId: id }), signalId)
  await expect.poll(() => temporaryFiles(app), JOB).toEqual([])
  expect(existsSync(join(app.userData, 'Sivu.library/media'))).toBe(false)
})

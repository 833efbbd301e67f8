// Transcribing with the built-in engine, and with a plugin that waits, fails or finds no speech.
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { makeRecording, makeTranscript } from '../media/make-recording'
import { installProbe } from '../plugins/pack-probe'
import { newFolder } from '../plugins/plugin-page'
import { timeOf, transcribe, transcribeAgain, transcriptOf } from '../steps/media'
import { showTasks } from '../steps/tasks'
import { storesOf } from '../window-stores'

/** The engine starts a process for each job, on a machine that may be busy. */
const JOB = { timeout: 90_000 }
const SENTENCE = 'People come here to read books.'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * Takes the cue texts alone, without the times and buttons that stand beside them.
 */
const textsOf = (page: Page) =>
  transcriptOf(page).getByRole('listitem').locator('.sivu-title').allInnerTexts()
const captionOf = (page: Page) => page.getByRole('region', { name: 'Subtitles' })

async function openRecording(page: Page, name: string) {
  await page.getByRole('treeitem', { name, exact: true }).click()
  await page.locator('video').waitFor()
}

/** Repeats the sentence for a minute, so that the first words arrive while the engine still works. */
function writeLecture(): string {
  // The spoken sentence is looped without end, and the limit of 60 seconds cuts the sound to the
  // length of the picture. The pixel format is one that browsers can play.
  const folder = newFolder()
  const [speech, film] = [join(folder, 'speech.wav'), join(folder, 'lecture.mp4')]
  execFileSync('flite', ['-voice', 'slt', '-t', SENTENCE, '-o', speech])
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10:d=60']
  const sound = ['-stream_loop', '-1', '-i', speech, '-af', 'apad=pad_dur=1']
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...sound, '-t', '60', '-pix_fmt', 'yuv420p', film])
  return film
}

test('a lecture is imported and transcribed, corrected, quoted and found again after a restart', async () => {
  const first = await startApp({ builtinPlugins: 'real', dialogs: [[writeLecture()]] })
  let { page } = first
  await page.getByRole('button', { name: 'Import Document' }).click()
  await openRecording(page, 'lecture')
  await transcribe(page)
  // These first words may come while the job is still running. The button further down has its
  // plain name again before anything is corrected, so that later results cannot mix with the
  // correction.
  await transcriptOf(page).getByText('come here to read books').first().waitFor(JOB)
  // Moves the video to the start, so that the caption on it shows the first cue.
  await transcriptOf(page).getByRole('button', { name: '00:00' }).click()
  await captionOf(page).getByText('come here to read books').first().waitFor()
  await button(page, 'Transcription').waitFor(JOB)

  await page.getByRole('tab', { name: 'Subtitles' }).click()
  await page.locator('#ai-sidebar').getByText('List', { exact: true }).click()
  await page.locator('#ai-sidebar').getByText('come here to read books').first().click()
  await page.locator('#ai-sidebar').getByLabel('Subtitle Text').fill(SENTENCE)
  await button(page, 'Save Subtitle').click()
  // One correction in the sidebar must reach both the caption on the video and the transcript.
  await captionOf(page).getByText(SENTENCE).waitFor()
  await expect.poll(() => textsOf(page)).toContain(SENTENCE)

  // The second cue is quoted because it starts later than the video does. After the restart, a
  // time above 1 second then shows that the quote really moved the video.
  const last = transcriptOf(page).getByRole('listitem').nth(1)
  await last.hover()
  await last.getByRole('button', { name: 'Add to notes' }).click()
  const quote = page.getByRole('button', { name: /^—— lecture/ })
  await quote.waitFor()
  // The second start uses the same user data, so the first app has to be stopped before it.
  await first.stop()

  page = (await startApp({ userData: first.userData, builtinPlugins: 'real' })).page
  await page.getByRole('link', { name: 'Notes' }).click()
  await page
    .getByRole('button', { name: /^—— lecture/ })
    .first()
    .click()
  await expect.poll(() => timeOf(page)).toBeGreaterThan(1)
  await expect.poll(async () => (await textsOf(page))[0]).toBe(SENTENCE)
})

test('a transcription that is cancelled, fails or finds no speech keeps corrections and translations', async () => {
  const userData = newFolder()
  // The probe takes the place of a recogniser, and its settings decide how each run ends: held,
  // failed, without speech or successful.
  installProbe(userData, { pluginId: 'FunASR', title: 'Recogniser', category: 'asr' })
  mkdirSync(join(userData, 'models/whisper'), { recursive: true })
  writeFileSync(join(userData, 'models/whisper/tiny.bin'), '')
  // Serves both as the stored data at the start and as what must still be there after each failed
  // run. The keys are also the names of the files that are read back.
  const parts = {
    transcriptInfo: makeTranscript(['Corrected', 'Words']),
    translates: [['de-x', [{ text: 'Verbessert' }, { text: 'Worte' }]]],
  }
  const app = await startApp({ userData, documents: [{ name: 'talk', media: makeRecording(), parts }] })
  const { page } = app
  const stores = await storesOf(page)
  // The settings are passed in as an argument, because the function runs in the page and cannot
  // see variables of the test.
  const configure = (config: Record<string, unknown>) =>
    stores.evaluate(({ pluginStore }, config) => pluginStore.updatePluginConfig('FunASR', config), config)
  const stored = (name: keyof typeof parts) => app.readJson(`Sivu.library/media/talk/${name}.json`)
  // Compares both the cues shown and the two stored files with the start. It polls, since either
  // may catch up a moment later.
  const expectNothingLost = async () => {
    await expect.poll(() => textsOf(page)).toEqual(['Corrected', 'Words'])
    await expect
      .poll(() => ({ transcriptInfo: stored('transcriptInfo'), translates: stored('translates') }))
      .toEqual(parts)
  }
  await openRecording(page, 'talk')

  await configure({ hold: true })
  await transcribeAgain(page)
  // While the job is held, its first result replaces the corrected cues on screen. The cancel
  // therefore has something to put back.
  await expect.poll(() => textsOf(page)).toEqual(['One'])
  await captionOf(page).getByText('One').waitFor()
  const question = page.getByRole('dialog', { name: 'Replace existing subtitles?' })
  // The question appears because of the closing, so the wait for it is set up first. Dismissing it
  // keeps the page open with the job still running.
  const closing = page.waitForEvent('dialog')
  await page.close({ runBeforeUnload: true })
  await (await closing).dismiss()
  await button(page, 'Cancel (40%)').click()
  await expectNothingLost()

  await configure({ fail: 'The model is damaged' })
  await transcribeAgain(page)
  await page.getByText('The model is damaged').waitFor()
  await expectNothingLost()
  // A retry from the task list must ask before it replaces subtitles. Cancelling that question has
  // to leave them alone.
  await showTasks(page, 'Failed')
  await page.getByRole('article', { name: 'talk' }).getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Retry Task' }).click()
  await question.getByRole('button', { name: 'Cancel' }).click()
  // The cues are read from the page, so the recording's tab has to be in front again.
  await page.getByRole('tab', { name: 'talk' }).click()
  await expectNothingLost()

  await configure({ findsNoSpeech: true })
  await transcribeAgain(page)
  // Finding no speech counts as a completed task and not as a failure, so the status alone does
  // not show that the cues were kept. The pattern also demands that the list has exactly one task.
  await expect
    .poll(() => app.readJson('Sivu.library/batchTasks.json'))
    .toMatchObject([[expect.any(String), { status: 'completed' }]])
  await expectNothingLost()

  await configure({})
  await transcribeAgain(page)
  // This run succeeds and does replace the cues. The old translations no longer belong to them and
  // are emptied.
  await expect.poll(() => textsOf(page)).toEqual(['One', 'Two'])
  await expect.poll(() => stored('translates')).toEqual([])

  await page.getByRole('tab', { name: 'Subtitles' }).click()
  await page.locator('#ai-sidebar').getByText('List', { exact: true }).click()
  // One undo must bring back the corrected cues and their translations together.
  await button(page, 'Undo').click()
  await expectNothingLost()

  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Batch' }).click()
  const batch = page.getByRole('dialog', { name: 'Batch' })
  await batch.getByText('Transcription', { exact: true }).click()
  await batch.getByText('Has subtitles').waitFor()
  // The batch dialog is a second way to start a job over existing subtitles, so it has to ask the
  // same question.
  await batch.getByRole('button', { name: 'Select All' }).click()
  await batch.getByRole('button', { name: 'Start transcribing' }).click()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await batch.getByRole('button', { name: 'Start transcribing' }).waitFor() // Nothing was started.
  expect(stored('transcriptInfo')).toEqual(parts.transcriptInfo)
})

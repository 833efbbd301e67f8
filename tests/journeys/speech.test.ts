// Speaking texts with the voices of this computer. The real speech recognition checks the words.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Transcript } from '../../engines/whisper/transcript'
import { readProcessOutput } from '../../main/platform'
import type { FileTaskState } from '../../ui/common/task-types'
import { startApp } from '../app'
import { callEngine } from '../plugins/engine-calls'
import { newFolder } from '../plugins/plugin-page'
import type { RunningApp } from '../running-app'

/** Engines start a process for each job, on a machine that may be busy. */
const JOB = { timeout: 90_000 }

const openSpeechPage = async (page: Page) => {
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Text-to-Speech' }).click()
}
const textField = (page: Page) => page.getByRole('textbox', { name: 'Text to read aloud' })
const choose = async (page: Page, field: string, option: string) => {
  await page.getByRole('combobox', { name: field }).click()
  await page.getByRole('option', { name: option }).click()
}
/**
 * The file holds pairs of a key and a task. The keys are dropped and the stored order stays, so
 * at(-1) gives the last entry.
 */
const storedTasks = (app: RunningApp) =>
  (app.readJson('Sivu.library/batchTasks.json') as [string, FileTaskState][]).map(([, task]) => task)

/**
 * Waits for the last stored task to end and returns it. A failed task ends the wait too, so its
 * errorMessage shows up in the next check instead of a timeout after 90 seconds. The temporary
 * speech folder must be empty by then.
 */
async function finishedTask(app: RunningApp): Promise<FileTaskState> {
  await expect.poll(() => storedTasks(app).at(-1)?.status, JOB).toMatch(/completed|failed/)
  const task = storedTasks(app).at(-1) as FileTaskState
  expect(task.result).not.toHaveProperty('errorMessage')
  expect(readdirSync(join(app.userData, 'temp/tts'))).toEqual([])
  return task
}

/**
 * Returns what the speech recognition hears in an audio file. The page first turns the file into a
 * WAV, whose path goes to the Whisper engine. The recognised segments are joined with spaces, so
 * one pattern can match across several of them.
 */
async function wordsIn(app: RunningApp, file: string): Promise<string> {
  const inputFile = await app.page.evaluate(async (path) => {
    // The path is made known to the app before the conversion asks for it.
    await SIVU.file.rememberOutsideFiles([path])
    return SIVU.file.audioFileToWav(path)
  }, file)
  const { transcription } = await callEngine<Transcript>(app, 'Whisper', 'transcript', {
    inputFile,
    uuid: 'heard',
  })
  return transcription.map(({ text }) => text).join(' ')
}

test('a text becomes an MP3 in a folder, and voice, speed and format are remembered after a restart', async () => {
  const exported = join(newFolder(), 'talk.mp3')
  const app = await startApp({ builtinPlugins: 'real', dialogs: [exported] })
  const { page } = app
  // The folder has to exist before the speech page is opened, since "Untitled" is chosen there as
  // the output folder.
  await page.getByText('Folder', { exact: true }).hover()
  await page.getByRole('button', { name: 'New Folder' }).click()
  await page.getByRole('treeitem', { name: 'Untitled' }).waitFor()

  await openSpeechPage(page)
  await textField(page).click()
  await page.keyboard.type('Cats come here to read books.')
  // The replace bar opens from the focused text field and takes the next typed words as its search
  // term. "CATS" has to find "Cats", so the search must ignore case.
  await page.keyboard.press('Control+h')
  await page.keyboard.type('CATS')
  await page.getByRole('textbox', { name: 'Replace with...' }).fill('People')
  await page.getByRole('button', { name: 'Replace All' }).click()

  await page.getByRole('button', { name: /^Voice/ }).click()
  const voice = page.getByRole('dialog').getByRole('button', { name: /Flite slt/ })
  // The preview button lies beside the voice button, not inside it, so it is looked up from their
  // common parent.
  const preview = voice.locator('..').getByRole('button', { name: 'Preview' })
  await preview.click()
  // The start has to be seen first. Without this wait, the next one could pass on the "false" from
  // before the playback.
  await expect.poll(() => preview.getAttribute('aria-pressed')).toBe('true')
  await expect.poll(() => preview.getAttribute('aria-pressed'), JOB).toBe('false') // The preview has been played to its end.
  await voice.click()
  // One key press leaves the speed at 0.9, which is the value expected after the restart.
  await page.getByRole('slider', { name: 'Speed' }).press('ArrowLeft')
  await choose(page, 'Output Folder', 'Untitled')
  await choose(page, 'Format', 'MP3')
  // The name is cleaned before use: the colon and the ending ".wav" go, the dot after "Dr" stays,
  // and "Dr. Smith a talk" remains.
  await page.getByRole('textbox', { name: 'File Name' }).fill('Dr. Smith: a talk.wav')
  await page.getByRole('button', { name: 'Generate' }).click()

  // The notice goes by itself, so it is used as soon as it comes.
  const notice = page.getByRole('alert').filter({ hasText: 'The speech is ready' })
  await notice.getByRole('button', { name: 'Open' }).click(JOB)
  const { result, fileData } = await finishedTask(app)
  await page.locator('audio, video').waitFor()
  // The task stores the audio path relative to the library folder.
  const path = join(app.userData, 'Sivu.library', String(result?.audioPath))
  const [{ folderId }] = app.readJson('Sivu.library/folder.json') as [{ folderId: string }]
  expect(fileData).toMatchObject({
    name: 'Dr. Smith a talk',
    folderId,
    videoInfo: { duration: expect.any(Number) },
  })
  // Joining with ".." drops the name of the audio file, so this reads the text stored beside it.
  // It must be the text after the replacement.
  expect(readFileSync(join(path, '../original.txt'), 'utf8')).toBe('People come here to read books.')
  // ffprobe reports the format found in the content, so a file of another format with the ending
  // .mp3 would fail here.
  expect(String(await readProcessOutput('ffprobe', ['-v', 'error', '-show_format', path]))).toContain(
    '=mp3\n',
  )
  expect(await wordsIn(app, path)).toMatch(/^people come here/)

  await page.getByRole('link', { name: /^Tasks/ }).click()
  await page.getByRole('tab', { name: /^Completed/ }).click()
  const card = page.getByRole('article', { name: 'Dr. Smith a talk' })
  await card.getByText('Voices of this computer').waitFor()
  await card.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Export Audio' }).click()
  await expect.poll(() => existsSync(exported)).toBe(true)
  await card.click()
  const player = page.locator('audio, video')
  // The duration is NaN until the player has read the metadata, and NaN is not greater than 1, so
  // the poll goes on until then.
  await expect.poll(() => player.evaluate((media: HTMLMediaElement) => media.duration)).toBeGreaterThan(1)
  await app.stop()

  // The second start uses the same user data, so the voice, speed and format can only come from
  // what the first one saved.
  const { page: next } = await startApp({ builtinPlugins: 'real', userData: app.userData })
  await openSpeechPage(next)
  await next.getByRole('button', { name: /^Voice.*Flite slt/ }).waitFor()
  expect(await next.getByRole('slider', { name: 'Speed' }).getAttribute('aria-valuenow')).toBe('0.9')
  expect(await next.getByRole('combobox', { name: 'Format' }).inputValue()).toBe('MP3')
})

test('three speakers read a dialogue in order, and its text is kept while another page is open', async () => {
  const app = await startApp({ builtinPlugins: 'real' })
  const { page } = app
  const dubbing = page.getByRole('switch', { name: 'Dubbing Mode' })
  await openSpeechPage(page)
  await textField(page).click()
  // Blank lines separate paragraphs and a single line break does not, so this text gives three
  // paragraphs, the second with two lines.
  await page.keyboard.insertText(
    'People come here to read books.\n\nThe house is old.\nIt was white.\n\nWe are in the water.',
  )
  await dubbing.click()
  await page.getByRole('button', { name: 'Add Role' }).click()
  await page.getByRole('checkbox', { name: 'Select paragraph 1' }).check()
  await page.getByRole('button', { name: 'Set as Role 3' }).click()
  await page.getByRole('article').nth(1).getByRole('button', { name: 'Role 1' }).click()
  // The new segment goes below the first paragraph and takes the focus, so the typed sentence
  // lands in it and becomes paragraph 2 of 4.
  await page.getByRole('button', { name: 'Insert segment below' }).first().click()
  await page.keyboard.type('She had a little dog.')

  // Leaving and entering the dubbing mode, and then visiting another page, must not rebuild the
  // paragraphs from the plain text. That would lose the inserted sentence.
  await dubbing.click()
  await dubbing.click()
  await page.getByRole('link', { name: /^Tasks/ }).click()
  await openSpeechPage(page)
  const paragraphs = page.getByRole('textbox', { name: /^Paragraph/ })
  await expect
    .poll(() => paragraphs.evaluateAll((all) => all.map((field) => (field as HTMLTextAreaElement).value)))
    .toEqual([
      'People come here to read books.',
      'She had a little dog.',
      'The house is old.\nIt was white.',
      'We are in the water.',
    ])
  await page.getByRole('button', { name: 'Clear Text' }).click()
  const question = page.getByRole('dialog', { name: 'Discard the edited paragraphs?' })
  // Cancelling keeps the four paragraphs, and the speech generated next is made from them.
  await question.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Generate' }).click()

  const { result, config } = await finishedTask(app)
  const spoken = config.paragraphs as { ttsSettings: { voice: string } }[]
  // Four paragraphs share three voices: the last two are both read by flite-rms.
  expect(spoken.map(({ ttsSettings }) => ttsSettings.voice)).toEqual([
    ...['flite-slt', 'flite-awb', 'flite-rms', 'flite-rms'],
  ])
  const path = join(app.userData, 'Sivu.library', String(result?.audioPath))
  // Each paragraph leaves its own recording in a folder beside the joined audio.
  expect(readdirSync(join(path, '../audios'))).toHaveLength(4)
  // One fragment from each paragraph, in reading order, shows that the recordings were joined in
  // the right sequence.
  expect(await wordsIn(app, path)).toMatch(/people come here.*little dog.*house.*water/)
})

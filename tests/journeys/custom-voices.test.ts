// Custom voices that are recorded, imported or designed, with a server that clones them.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { getVoiceCloneAssetReferenceSample } from '../../ui/tts/voices/recording/reading-samples'
import { startApp } from '../app'
import { openVoices, speakSample, voiceAdder, voiceManager } from '../plugins/custom-voices'
import { newFolder } from '../plugins/plugin-page'
import type { RunningApp } from '../running-app'
import { startChatService } from '../stand-ins/start-chat-service'

/** Engines start a process for each job, on a machine that may be busy. */
const JOB = { timeout: 90_000 }
/**
 * Both tests use this one service. Its log is cleared before each of them, so the last request for
 * speech never stems from the test before.
 */
const service = await startChatService()
beforeEach(() => service.clearLog())
afterAll(() => service.stop())

/**
 * Escape goes to the topmost dialog, so any dialog above the list of voices has to be closed
 * before this is called.
 */
async function closeVoices(page: Page) {
  await page.keyboard.press('Escape')
  await voiceManager(page).waitFor({ state: 'hidden' })
}

/** Returns the requests for speech that the server has received. */
const spoken = async () =>
  (await service.log()).filter(({ url }) => url.endsWith('/audio/speech')).map(({ body }) => body)

/**
 * Returns once the newest request for speech carries this text, so a caller can read that request
 * at once. The text has to differ from the one before: with the same words the old request would
 * already satisfy the poll, and the new one might not have arrived.
 */
async function generate({ page }: RunningApp, text: string) {
  await page.getByRole('textbox', { name: 'Text to read aloud' }).fill(text)
  await page.getByRole('button', { name: 'Generate' }).click()
  await expect.poll(async () => (await spoken()).at(-1), JOB).toMatchObject({ input: text })
}

test('the server gets the recording of a voice and its recognised text, also after an edit of the text', async () => {
  // The spoken sample takes the place of a microphone, which makes the recognised words
  // predictable.
  const app = await startApp({ builtinPlugins: 'real', env: { SIVU_MICROPHONE: speakSample(newFolder()) } })
  const { page } = app
  await openVoices(page, service.url, ['Q-Base'])
  await voiceManager(page).getByRole('button', { name: 'Add voice' }).click()
  const dialog = voiceAdder(page)
  const time = dialog.getByRole('timer')

  await dialog.getByRole('button', { name: 'Start recording' }).click()
  // The first recording is stopped after a few seconds, between 2 and 9, to get the message about
  // its duration. The dialog stays open, and the next recording starts from there.
  await expect.poll(() => time.textContent(), JOB).toMatch(/00:0[2-9]/)
  await dialog.getByRole('button', { name: 'Stop recording' }).click()
  await dialog
    .getByRole('alert')
    .getByText(/Recorded duration is 00:0\d/)
    .waitFor()

  await dialog.getByRole('button', { name: 'Start recording' }).click()
  // The pattern accepts 17 to 59 seconds: 00:16 does not match, 00:17 does, and from 00:20 on the
  // first digit is enough. The range is wide because a busy machine may look at the timer late.
  await expect.poll(() => time.textContent(), JOB).toMatch(/00:(1[7-9]|[2-5])/)
  await dialog.getByRole('button', { name: 'Stop recording' }).click()
  await dialog.getByRole('button', { name: 'Extract text' }).click()
  const words = dialog.getByPlaceholder(/actually read/)
  // Only a few words are compared, in their order and in any case, as speech recognition may vary
  // in the rest.
  await expect.poll(() => words.inputValue(), JOB).toMatch(/good voice.*creative/i)
  // The corrected text replaces the recognised one, and it is this wording that the server has to
  // receive below.
  await words.fill('A good voice brings warmth.')
  await dialog.getByRole('button', { name: 'Save and use' }).click()
  await voiceManager(page).getByText('My recording').waitFor()
  await dialog.waitFor({ state: 'hidden' }) // Until then, Escape would close this dialog.
  await closeVoices(page)

  await generate(app, 'Read to me.')
  // This request is kept, because its audio is compared again after the edit.
  const first = (await spoken()).at(-1)
  expect(first).toMatchObject({ ref_text: 'A good voice brings warmth.', task_type: 'Base' })
  expect(String(first?.ref_audio)).toMatch(/^data:audio\/wav;base64,/)

  await page.getByRole('button', { name: 'Manage' }).click()
  await voiceManager(page).getByRole('button', { name: 'Edit' }).click()
  const editor = page.getByRole('dialog', { name: 'Edit custom voice' })
  await editor.getByRole('textbox', { name: /reference text/ }).fill('Other words.')
  await editor.getByRole('button', { name: 'Save Changes' }).click()
  await editor.waitFor({ state: 'hidden' })
  await closeVoices(page)
  await generate(app, 'Once more.')
  // Editing the text must leave the recording alone, so the audio is the same as in the first
  // request while the words are new.
  expect((await spoken()).at(-1)).toMatchObject({ ref_text: 'Other words.', ref_audio: first?.ref_audio })

  await page.getByRole('button', { name: 'Manage' }).click()
  await voiceManager(page).getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog', { name: 'Delete' }).getByRole('button', { name: 'Delete' }).click()
  await voiceManager(page).getByText('No custom reference audio yet').waitFor()
  const assets = join(app.userData, 'SivuData/tts/voice-assets')
  // Deleting a voice also removes its recording from the disk and leaves just the list. The folder
  // is polled because the files may go a moment after the page has changed.
  await expect.poll(() => readdirSync(assets)).toEqual(['manifest.json'])
})

test('a voice is imported from an audio file, and another one is made from a description', async () => {
  // The path of the sample answers the file dialog that opens for the local audio.
  const file = speakSample(newFolder())
  const app = await startApp({ builtinPlugins: 'real', dialogs: [file] })
  const { page } = app
  await openVoices(page, service.url, ['Q-Base', 'Q-VoiceDesign'])
  await voiceManager(page).getByRole('button', { name: 'Add voice' }).click()
  const dialog = voiceAdder(page)
  await dialog.getByText('Local audio', { exact: true }).click()
  await dialog.getByRole('button', { name: 'Choose local audio' }).click()
  const play = dialog.getByRole('button', { name: 'Preview original audio' })
  await play.click()
  await dialog.getByRole('button', { name: 'Stop', exact: true }).click()
  // The preview button is back after the stop, which shows that the player has returned to its
  // first state before the voice is saved.
  await play.waitFor()
  await dialog.getByPlaceholder(/actually read/).fill('A good voice.')
  await dialog.getByRole('button', { name: 'Save and use' }).click()
  // No name was entered for this voice, so it appears under one that the app has given it.
  await voiceManager(page).getByText('sample').waitFor()

  await voiceManager(page).getByRole('button', { name: 'Add voice' }).click()
  // The same locator serves for the second voice, since Playwright looks the dialog up again at
  // each use.
  await dialog.getByText('Custom voice', { exact: true }).click()
  await dialog.getByRole('textbox', { name: 'Name' }).fill('Narrator')
  await dialog.getByRole('combobox', { name: 'Voice style' }).click()
  await page.getByRole('option', { name: 'Calm deep voice' }).click()
  await dialog.getByRole('button', { name: 'Generate and save' }).click()
  // The voice is saved only after the server has spoken a sample for it, hence the long limit.
  await voiceManager(page).getByText('Narrator').waitFor(JOB)
  // The chosen style reaches the server as a description in words, not as its label. The text to
  // speak is the English reading sample, which the user did not type.
  expect((await spoken()).at(-1)).toMatchObject({
    task_type: 'VoiceDesign',
    instructions: expect.stringContaining('low, mellow voice'),
    input: getVoiceCloneAssetReferenceSample('en'),
  })
})

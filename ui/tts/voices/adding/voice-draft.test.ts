/*
 * Drives VoiceDraft against a fake host, with no real files, plugins or microphone. Each test gets
 * its draft from a helper that has already picked an audio file of a given length, then acts on it
 * as the dialog would. The tests cover cancelled extraction, an audio file that is too short, and
 * the sample text that follows the language.
 */
import { expect, test, vi } from 'vitest'
import { fakeHost } from '../../../dev/fake-host'
import type { CustomVoices } from '../custom-voices'
import { VoiceDraft } from './voice-draft'

const CONFIG = { serviceId: 'asr', modelId: 'm', modelValue: 'm', language: 'auto', maxLength: 0 }

/**
 * The answers are spread last, so a test can replace any default reply of the host, as the first
 * test does with plugin.exec.
 */
async function draftOfFile(seconds: number, answers: object = {}) {
  const { host } = fakeHost({
    openDialog: async () => ({ path: '/outside/A take.mp3', extension: 'mp3', name: 'A take.mp3' }),
    'file.readFileUint8': async () => new Uint8Array(1),
    'file.rememberOutsideFiles': () => undefined,
    'file.getAudioDuration': async () => seconds,
    'file.audioFileToWav': async () => '/temp/take.wav',
    'file.getTempDir': async () => '/temp',
    'file.deleteFile': async () => {},
    ...answers,
  })
  const customVoices = { add: vi.fn(async (_path, facts) => ({ id: 'new', ...facts })) }
  const draft = new VoiceDraft(
    {
      host,
      customVoices: customVoices as unknown as CustomVoices,
      locale: 'en',
      isDesignInstalled: () => true,
    },
    'en',
  )
  draft.setMode('import')
  await draft.pickFile()
  return { draft, customVoices }
}

test('a silent plugin is told to stop, and what it still returns is dropped', async () => {
  let answer = (_reply: unknown) => {}
  const calls: unknown[] = []
  const exec = (_id: string, method: string) => {
    calls.push(method)
    // The promise stays pending until the test calls answer, which stands for a plugin that does
    // not react.
    return method === 'transcript' ? new Promise((resolve) => (answer = resolve)) : { success: true }
  }
  const { draft } = await draftOfFile(20, { 'plugin.exec': exec })
  draft.setText('typed')
  const extraction = draft.extractText(CONFIG, 'Recogniser')
  // The WAV conversion and the temp folder are awaited first, so the plugin call does not happen
  // in the same tick.
  await vi.waitFor(() => expect(calls).toEqual(['transcript']))
  draft.job?.cancel?.()
  expect(draft.job).toBeUndefined()
  // The reply arrives after the cancellation, when the draft no longer has a job.
  answer({ success: true, data: { text: 'late' } })
  await extraction
  expect(calls).toEqual(['transcript', 'cancelProcess'])
  expect(draft.text).toBe('typed')
})

test('a file that is too short stays chosen with the reason, and makes no voice', async () => {
  const { draft, customVoices } = await draftOfFile(10)
  draft.setText('Words')
  expect(draft).toMatchObject({ name: 'A take', fileError: expect.stringContaining('15') })
  expect(await draft.save()).toBeUndefined()
  expect(customVoices.add).not.toHaveBeenCalled()
})

test('the text to speak follows the language until somebody changes it', async () => {
  const { draft } = await draftOfFile(20)
  draft.setMode('design')
  draft.setLanguage('ja')
  expect(draft.text).toMatch(/^良い声/)
  draft.setText('Mine')
  draft.setLanguage('zh')
  expect(draft.text).toBe('Mine')
})

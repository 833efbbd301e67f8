/*
 * Runs two bundled speech engines against a test service and checks both the audio they return and
 * the requests that reached the service. Each test loads an engine with its own list of models and
 * calls an operation. The service and its log are shared by all tests, so the log is cleared
 * before each one. Expected failures are recognized by the text of their messages.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { beforeEach, describe, expect, test } from 'vitest'
import { ownUserData } from '../../../main/host/testing/own-user-data'
import { buzz, writeRecording } from '../../whisper/testing/speech-samples'
import { audioFacts, recognizeSpeech } from '../testing/listen'
import { engineLoader, scratchFolder } from '../testing/load-engine'
import { startTestService } from '../testing/test-service'
import { unreliableServices } from '../testing/unreliable-service'

// Must come before the first `scratchFolder()`, which creates its folder inside the user data.
ownUserData()
const service = await startTestService()
beforeEach(() => service.clearLog())

const text = 'People come here to read books.'
/**
 * Builds entries in the form in which the settings store them. The order of the ids matters, since
 * an engine falls back on the first model that suits.
 */
const serviceModels = (...ids: string[]) => ids.map((modelId) => ({ serviceId: 'test', modelId }))
const requests = async () => (await service.log()).map(({ body }) => body)
/**
 * A real file, because an engine reads the recording of a custom voice before it sends it.
 */
const sample = writeRecording(join(scratchFolder(), 'sample.wav'), [buzz(1)])

describe('the voices of a service', () => {
  const loadEngine = engineLoader('service-voices')

  test('speak with the first model and voice when none is chosen', async () => {
    const engine = await loadEngine({ serviceModels: serviceModels('tts', 'other') })
    expect(await recognizeSpeech(await engine.call('synthesize', { text }))).toBe(
      'people come here to read books',
    )
    // `toEqual` also shows that no further fields are sent.
    expect(await requests()).toEqual([{ model: 'tts', input: text, voice: 'alloy', response_format: 'wav' }])
  })

  test("get a long text in whole sentences, under the server's own name of the voice", async () => {
    const engine = await loadEngine({
      serviceModels: [...serviceModels('tts'), { serviceId: 'test', modelId: 'own', voice: 'anna' }],
    })
    // `nova` in `refAudio` is the name of a listed voice and not a path, so it must not lead to
    // cloning. The model's own entry names `anna`, which replaces the requested voice.
    const options = {
      text: `${text} `.repeat(40),
      voice: 'nova',
      refAudio: 'nova',
      modelId: 'service:test:own',
    }
    const { seconds } = await audioFacts(await engine.call('synthesize', options))
    // The sentence has 31 characters, or 32 with its space. Thirty-one of them make 991 characters
    // and fit the limit of 1000, a thirty-second would make 1023, so the remaining 9 go into a
    // second request.
    expect(await requests()).toMatchObject(
      [31, 9].map((count) => ({ model: 'own', voice: 'anna', input: `${text} `.repeat(count).trim() })),
    )
    expect(seconds).toBeGreaterThan(60)
  })

  test('are asked again when their service is busy, and only for the rest when it has failed', async () => {
    const pluginDataDir = scratchFolder()
    const settings = { serviceModels: serviceModels('tts'), pluginDataDir }
    const [long, rest] = [31, 9].map((count) => `${text} `.repeat(count).trim())
    const options = { text: `${long} ${rest}` }
    // The first request gets 503 and is repeated as the second, which succeeds. The third, for the
    // rest of the text, gets 402, which is final, so the synthesis fails halfway.
    const failing = await loadEngine({ ...settings, aiServices: unreliableServices({ 1: 503, 3: 402 }) })
    await expect(failing.call('synthesize', options)).rejects.toThrow('402')
    // A new instance with the same `pluginDataDir` finds the reply that was already paid for, and
    // asks only for the rest.
    const { seconds } = await audioFacts(await (await loadEngine(settings)).call('synthesize', options))
    expect(await requests()).toMatchObject([{ input: long }, { input: rest }])
    expect(seconds).toBeGreaterThan(60)
  })

  // The first case is an error sent with a successful status, which is why its message shows no
  // number, unlike the 401 after it.
  test.each([
    [['ok-error'], {}, /no usable reply \(quota used up\)/],
    [['e401'], {}, /refused the key \(401: Incorrect API key provided: \*\*\*\)/],
    [[], {}, /No speech model is set up/],
    [['tts'], { refAudio: sample }, /can't speak in a custom voice/],
  ])('with the models %j and %o fail', async (models, options, message) => {
    const engine = await loadEngine({ serviceModels: serviceModels(...models) })
    await expect(engine.call('synthesize', { text, ...options })).rejects.toThrow(message)
  })
})

describe('Qwen3-TTS', () => {
  const loadEngine = engineLoader('qwen3-tts')
  // Two models fit a listed voice, so a test can tell whether the requested one was used or just
  // the first.
  const all = serviceModels('Q-CustomVoice', 'Q2-CustomVoice', 'Q-Base', 'Q-VoiceDesign')
  // Knows a recording for `sivu_mine` only. Any other voice looks like one whose recording has
  // been deleted.
  const getVoiceInfoByValue = async (value: string) =>
    value === 'sivu_mine' ? { audioUrl: pathToFileURL(sample).href, refText: 'Stored.' } : { audioUrl: null }
  // The recording travels inside the request as a data URL, so the service needs no access to the
  // file.
  const cloned = {
    model: 'Q-Base',
    task_type: 'Base',
    ref_audio: `data:audio/wav;base64,${readFileSync(sample, 'base64')}`,
  }

  test.each([
    [
      { voice: 'eric', refAudio: 'eric' },
      { model: 'Q2-CustomVoice', task_type: 'CustomVoice', voice: 'eric' },
    ],
    [{ voice: 'sivu_mine' }, { ...cloned, ref_text: 'Stored.' }],
    [
      { voice: 'ryan', refAudio: sample, refText: 'Given.' },
      { ...cloned, ref_text: 'Given.' },
    ],
    [
      { modeType: 'voice-design', voiceDesignInstruct: 'Warm' },
      { model: 'Q-VoiceDesign', task_type: 'VoiceDesign', instructions: 'Warm' },
    ],
  ])('asks for %o with the model that fits', async (options, fields) => {
    const engine = await loadEngine({ serviceModels: all, getVoiceInfoByValue })
    // The same model is requested in every case, but it fits only the listed voice. For a cloned
    // or designed voice the engine must move on to a model that can do it.
    await engine.call('synthesize', { text, modelId: 'service:test:Q2-CustomVoice', ...options })
    expect(await requests()).toEqual([{ input: text, response_format: 'wav', ...fields }])
  })

  test.each([
    [{ voice: 'sivu_mine' }, /"Base" in its name/],
    [{ voice: 'sivu_deleted', refAudio: 'sivu_deleted' }, /recording of this custom voice is missing/],
    [{ voice: 'ryan', refAudio: '/deleted.wav' }, /recording of this custom voice is missing/],
    [{ refAudio: import.meta.filename }, /can't be read/],
    [{ voice: 'alloy' }, /no voice "alloy"/],
  ])('never lets another voice speak for %o', async (options, message) => {
    const engine = await loadEngine({ serviceModels: serviceModels('Q-CustomVoice'), getVoiceInfoByValue })
    await expect(engine.call('synthesize', { text, ...options })).rejects.toThrow(message)
    // The voice is settled before anything is spoken, so a refusal must leave the log empty.
    expect(await requests()).toEqual([])
  })

  test('lists its models with their categories', async () => {
    // Without the first entry, one model of each kind is left. The one for listed voices is
    // expected under `voice-clone` too.
    const engine = await loadEngine({ serviceModels: all.slice(1) })
    expect(await engine.call('checkModelExists')).toMatchObject({
      models: ['voice-clone', 'voice-clone', 'voice-design'].map((category) => ({
        category,
        status: 'downloaded',
      })),
    })
  })
})

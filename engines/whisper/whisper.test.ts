/*
 * Runs the engine through the operations that a host calls, with real child processes and real
 * sound files. Three kinds of recogniser take part: PocketSphinx with recorded speech, whisper.cpp
 * with a scripted model whose answer is known beforehand, and a local test service that logs the
 * requests it gets. The expected times therefore follow from where the recording is cut: start of
 * the piece plus time within the piece. The model folder and the service are shared by the tests,
 * while engines are loaded inside each test, with the settings it needs.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { aiServices } from '../../main/agent'
import { ffmpeg } from '../../main/host'
import { ownUserData } from '../../main/host/testing/own-user-data'
import { createService } from '../../main/plugins'
import { isRunning } from '../../tests/processes'
import { engineLoader, scratchFolder, type TestEngine } from '../common/testing/load-engine'
import { startTestService, TEST_KEY } from '../common/testing/test-service'
import { unreliableServices } from '../common/testing/unreliable-service'
import type { ModelList } from './model-list'
import { type Script, writeScriptedModel } from './testing/scripted-model'
import {
  buzz,
  readingClips,
  secondsOf,
  silence,
  wordErrorRate,
  writeRecording,
} from './testing/speech-samples'
import type { Transcript } from './transcript'

ownUserData()
const service = await startTestService()
// The tests compare the whole log, so requests of an earlier test would break them.
beforeEach(() => service.clearLog())

const loadEngine = engineLoader('whisper')
const modelFolder = scratchFolder()
/**
 * The model says both lines again for each window, so the number of lines tells how many pieces
 * were recognised: 40 s of buzz make two pieces and four lines.
 */
const script: Script = [
  [0, 4, [' The', ' whale', ' answers', '.']],
  [4, 9, ['鲸', '鱼', '。']],
]
writeScriptedModel(join(modelFolder, 'ggml-scripted.bin'), script)
const withWhisper = { getWhisperModelPath: () => modelFolder }
/**
 * The model name decides how the test service behaves, for example `timed` or `e401`.
 */
const withService = (modelId: string) => ({ serviceModels: [{ serviceId: 'test', modelId }] })

/**
 * The name matters: without `outputFileName`, the results are called `talk.json` and
 * `talk.raw.json`.
 */
const recording = (...parts: Buffer[]) => writeRecording(join(scratchFolder(), 'talk.wav'), parts)
const transcribe = (engine: TestEngine, options: object) => engine.call<Transcript>('transcript', options)
const linesOf = ({ transcription }: Pick<Transcript, 'transcription'>) =>
  transcription.map(({ timestamps: { from, to }, text }) => [secondsOf(from), secondsOf(to), text] as const)

describe('PocketSphinx', () => {
  test('transcribes real speech in a video, live and at its times, with nothing chosen', async () => {
    const { clips, text } = readingClips()
    const inputFile = join(scratchFolder(), 'talk.mkv')
    // ffmpeg applies `-itsoffset` to the input that follows it, so it has to stand before `-i`.
    // The sound then starts 20 s into the video, and its 25 s end with the 45 s of picture.
    const late = ['-itsoffset', '20', '-i', recording(...clips)]
    await ffmpeg.run(['-f', 'lavfi', '-i', 'color=s=16x16:r=1:d=45', ...late, '-c:a', 'flac', inputFile])
    const engine = await loadEngine()
    const result = await transcribe(engine, { inputFile, uuid: 'job', maxLength: 40, modelId: null })

    const lines = linesOf(result)
    // The speech is real and the recogniser makes mistakes, so about a third of the words may be
    // wrong.
    expect(wordErrorRate(text, lines.map((line) => line[2]).join(' '))).toBeLessThan(0.35)
    expect(Math.max(...lines.map((line) => line[2].length))).toBeLessThanOrEqual(40)
    // With 0 digits, `toBeCloseTo` accepts a difference below 0.5, here 19.7 to 20.7. A transcript
    // that ignored the late start of the sound would begin near 0.
    expect(lines[0]?.[0]).toBeCloseTo(20.2, 0)
    expect(lines.at(-1)?.[1]).toBeCloseTo(44.5, 0)
    const live = engine.events.filter(({ type }) => type === 'segment').map(({ data }) => data)
    expect(live).toEqual(result.transcription.map((segment) => ({ uuid: 'job', segment })))
    // No `txt` was requested, so the second file is the raw one. The pattern below wants one
    // lower-case word per entry, and at least 61 of them, although the lines of the transcript
    // hold up to 40 characters.
    const { transcription: words } = JSON.parse(readFileSync(String(result.generatedFiles[1]), 'utf8'))
    expect(
      linesOf({ transcription: words })
        .map((word) => word[2])
        .join('\n'),
    ).toMatch(/^([a-z'.-]+\n){60,}\w+$/)
  })

  test('refuses another language', async () => {
    const options = { inputFile: recording(buzz(1)), modelId: 'pocketsphinx-en', language: 'zh' }
    await expect(transcribe(await loadEngine(), options)).rejects.toThrow(/only English/)
  })
})

describe('whisper.cpp', () => {
  test('cuts at the quietest place, skips silence and adds the offsets', async () => {
    const engine = await loadEngine(withWhisper)
    const outputDir = join(scratchFolder(), 'new')
    // The sound lasts 62 s, and the second buzz starts at 56. The last piece begins at 55.9, so
    // its first line ends at 55.9 + 4 = 59.9. Its second would end at 64.9, but is held to the end
    // of the recording.
    const inputFile = recording(buzz(25.9), silence(30.1), buzz(6))
    const result = await transcribe(engine, {
      inputFile,
      outputDir,
      outputFileName: '../a/b',
      outputFormats: ['txt'],
    })
    expect(linesOf(result)).toEqual([
      [0, 4, 'The whale answers.'],
      [4, 9, '鲸鱼。'],
      [55.9, 59.9, 'The whale answers.'],
      [59.9, 62, '鲸鱼。'],
    ])
    // The requested name `../a/b` must not lead out of the output folder, so it becomes the plain
    // name `a b`.
    expect(readdirSync(outputDir).sort()).toEqual(['a b.json', 'a b.raw.json', 'a b.txt'])
    expect(readFileSync(join(outputDir, 'a b.txt'), 'utf8')).toBe('The whale answers.\n鲸鱼。\n'.repeat(2))
  })

  test('detects the language, and two recordings at once share one loaded model', async () => {
    const ownFolder = scratchFolder()
    writeScriptedModel(join(ownFolder, 'ggml-new.bin'), script)
    const engine = await loadEngine({ getWhisperModelPath: () => ownFolder })
    const inputFile = recording(buzz(40))
    const results = await Promise.all([
      transcribe(engine, { inputFile, language: 'auto' }),
      transcribe(engine, { inputFile, language: 'fr' }),
    ])
    // The scripted model detects German. The second job names its language, so nothing is reported
    // as detected.
    expect(results.map(({ language }) => language)).toEqual(['de', undefined])
    expect(results.map(({ transcription }) => transcription.length)).toEqual([4, 4])
    const models = engine.processIds.filter(isRunning)
    expect(models).toHaveLength(1)
    await transcribe(engine, { inputFile })
    expect(engine.processIds.filter(isRunning)).toEqual(models)
    // The process is killed while no job uses it. The next job has to notice that and start
    // another one; waiting for its end first makes sure that the job doesn't meet a dying process.
    process.kill(Number(models[0]), 'SIGKILL')
    await vi.waitFor(() => expect(models.some(isRunning)).toBe(false))
    const { transcription } = await transcribe(engine, { inputFile })
    expect(transcription, 'after the idle process was killed').toHaveLength(4)
  })

  test('silence alone has no text', async () => {
    const result = await transcribe(await loadEngine(withWhisper), { inputFile: recording(silence(70)) })
    expect(result.transcription).toEqual([])
  })

  test.each([
    ['other bytes', (path: string) => writeFileSync(path, '<html>Not found</html>')],
    ['half of its bytes', (path: string) => truncateSync(path, 4_000_000)],
  ])('a model of %s is called damaged, in the interface language', async (_, damage) => {
    const engine = await loadEngine({ getLanguage: () => 'ja' })
    const path = join(engine.dataFolder, 'models/ggml-base.bin')
    // An intact model is written first, so that the second case can cut it in half. It bears the
    // name of an offered model, and the message has to contain that name.
    writeScriptedModel(path, [])
    damage(path)
    await expect(transcribe(engine, { inputFile: recording(buzz(1)) })).rejects.toThrow(
      /ggml-base.bin が壊れています/,
    )
  })

  test.each([
    ['a cancel', (engine: TestEngine) => engine.call('cancelProcess', { processId: 'job' }), /^Cancelled$/],
    [
      'a killed child',
      ({ processIds }: TestEngine) => process.kill(Number(processIds[0]), 'SIGKILL'),
      /SIGKILL/,
    ],
  ])('%s ends all processes and keeps the earlier result; the next job works', async (_, stop, message) => {
    const engine = await loadEngine(withWhisper)
    const outputDir = scratchFolder()
    writeFileSync(join(outputDir, 'talk.json'), 'earlier')
    // Half an hour of sound makes at least 60 pieces, so the job is still running when it is
    // stopped.
    const job = transcribe(engine, { inputFile: recording(buzz(1800)), outputDir, uuid: 'job' })
    // The expectation is attached before the stop. Otherwise the job could reject while nothing
    // handles it, which Vitest reports as an error of its own.
    const failed = expect(job).rejects.toThrow(message)
    await expect.poll(() => engine.events.some(({ type }) => type === 'segment')).toBe(true)
    await stop(engine)
    await failed
    await expect.poll(() => engine.processIds.filter(isRunning)).toEqual([])
    // Neither a raw file nor a half-written one may remain beside the earlier result.
    expect(readdirSync(outputDir)).toEqual(['talk.json'])
    expect(readFileSync(join(outputDir, 'talk.json'), 'utf8')).toBe('earlier')
    expect((await transcribe(engine, { inputFile: recording(buzz(10)) })).transcription).toHaveLength(2)
  })
})

describe('a service', () => {
  test('that gives times gets pieces of up to ten minutes', async () => {
    const engine = await loadEngine(withService('timed'))
    const options = { inputFile: recording(buzz(700)), modelId: 'service:test:timed', language: 'zh-CN' }
    const lines = linesOf(await transcribe(engine, options))
    const log = await service.log()
    // The first piece is short, since only its answer shows that the service gives times. Then the
    // limit rises: 29.9 + 599.9 + 70.2 = 700 s.
    expect(log.map(({ body }) => body?.file)).toMatchObject([
      { seconds: 29.9 },
      { seconds: 599.9 },
      { seconds: 70.2 },
    ])
    expect(log[0]).toMatchObject({
      auth: `Bearer ${TEST_KEY}`,
      body: { language: 'zh', response_format: 'verbose_json' },
    })
    expect(lines.at(-1)).toEqual([694.8, 698.8, 'Second 65.'])
  })

  test('behind a gateway that takes 1 MB gets short pieces after the first refusal', async () => {
    const click = silence(0.05) // It makes the pieces differ.
    const inputFile = recording(buzz(40), click, buzz(25), click, buzz(30))
    const lines = linesOf(await transcribe(await loadEngine(withService('timed-1mb')), { inputFile }))
    // The second request holds the remaining 65.2 s and is refused. The same sound is then sent as
    // 29.9 + 29.9 + 5.4 s, and the last piece starts at 3 × 29.9 = 89.7 s.
    const sizes = [29.9, 65.2, 29.9, 29.9, 5.4].map((seconds) => ({ seconds }))
    expect((await service.log()).map(({ body }) => body?.file)).toMatchObject(sizes)
    expect(lines.at(-1)).toEqual([89.7, 93.7, 'Second 0.'])
  })

  // The first service accepts the detailed format but gives no times. The second refuses it, so
  // the first piece is sent again as `json`, and the next piece goes out as `json` at once.
  test.each([
    ['text-only', ['verbose_json', 'verbose_json']],
    ['no-verbose', ['verbose_json', 'json', 'json']],
  ])('like "%s" gets short pieces, whose bounds are the times', async (model, formats) => {
    const result = await transcribe(await loadEngine(withService(model)), {
      inputFile: recording(buzz(40)),
      language: 'auto',
    })
    expect(linesOf(result)).toEqual([
      [0, 29.9, 'This piece has 30 seconds.'],
      [29.9, 40, 'This piece has 10 seconds.'],
    ])
    const bodies = (await service.log()).map(({ body }) => body)
    expect(bodies.map((body) => body?.response_format)).toEqual(formats)
    // `auto` is no language code for the service, so the field is left out.
    expect(bodies[0]).not.toHaveProperty('language')
  })

  // The key must appear only as stars. A recording of 1 s that is refused for its size has to end
  // in an error, not in ever smaller pieces.
  test.each([
    ['e401', '"Test" refused the key (401: Incorrect API key provided: ***)'],
    ['e413', '"Test" accepts no upload of this size (413: 413 Request Entity Too Large)'],
    ['ok-error', '(quota used up)'],
  ])('that fails like "%s" is quoted', async (model, words) => {
    const job = transcribe(await loadEngine(withService(model)), { inputFile: recording(buzz(1)) })
    await expect(job).rejects.toThrow(words)
  })

  test('that is down is named at once', async () => {
    await createService({ id: 'down', name: 'Down', apiKey: TEST_KEY, sdkBaseURL: 'http://127.0.0.1:1' })
    const fetch = vi.fn(aiServices.fetch)
    const engine = await loadEngine({
      serviceModels: [{ serviceId: 'down', modelId: 'any' }],
      aiServices: { ...aiServices, fetch },
    })
    await expect(transcribe(engine, { inputFile: recording(buzz(1)) })).rejects.toThrow(
      /"Down" can't be reached/,
    )
    // A refused connection isn't tried again, unlike a busy service.
    expect(fetch).toHaveBeenCalledOnce()
  })

  test('is asked again when it is busy, and only for the rest when it has failed', async () => {
    const click = silence(0.05) // It makes the first pieces differ.
    const inputFile = recording(buzz(10), click, buzz(30), click, click, buzz(59.85))
    // The attempts share this folder, though each loads its own engine. What the failed attempt
    // has already received can only survive here.
    const pluginDataDir = scratchFolder()
    const attempt = async (refusals = {}) => {
      await service.clearLog()
      const settings = {
        ...withService('text-only'),
        pluginDataDir,
        aiServices: unreliableServices(refusals),
      }
      const result = transcribe(await loadEngine(settings), { inputFile })
      // A failure becomes its message, so that failed and finished attempts can be compared in the
      // same form.
      const lines = await result.then(linesOf, (error: Error) => error.message)
      return { lines, paidFor: (await service.log()).map(({ body }) => body?.file) }
    }
    const [first, second, third, last] = [29.9, 29.9, 29.9, 10.3].map((seconds) =>
      expect.objectContaining({ seconds }),
    )
    // The keys count the requests. The first piece succeeds, the second gets 503 and succeeds when
    // asked again as request 3, and request 4, for the third piece, fails for good with 402.
    const failed = await attempt({ 2: 503, 4: 402 })
    expect(failed).toEqual({ lines: expect.stringContaining('402'), paidFor: [first, second] })
    const finished = await attempt()
    expect(finished).toEqual({ lines: expect.any(Array), paidFor: [third, last] })
    // A finished job keeps nothing for later, so the same recording is sent in full again.
    expect(await attempt()).toEqual({ ...finished, paidFor: [first, second, third, last] })
  })

  test('is no longer waited for after a cancel', async () => {
    const engine = await loadEngine(withService('e500'))
    const failed = expect(transcribe(engine, { inputFile: recording(buzz(1)), uuid: 'job' })).rejects.toThrow(
      'Cancelled',
    )
    // The service has answered with an error, and the job now waits before it asks again. The
    // cancel has to end this wait, and the log must still hold one request afterwards.
    await expect.poll(service.log).toMatchObject([{ end: 'answered' }])
    await engine.call('cancelProcess', { processId: 'job' })
    await failed
    expect(await service.log()).toHaveLength(1)
  })

  test('has its request closed by a cancel', async () => {
    const engine = await loadEngine(withService('slow'))
    const failed = expect(transcribe(engine, { inputFile: recording(buzz(1)), uuid: 'job' })).rejects.toThrow(
      'Cancelled',
    )
    await expect.poll(service.log).toHaveLength(1)
    expect(await engine.call('cancelRequest', 'job')).toBe(true)
    await failed
    // It isn't enough that the job rejects: the service must also see that the connection was
    // closed.
    await expect.poll(service.log).toMatchObject([{ end: 'closed by client or cut' }])
  })
})

test('the list holds the offered models, those in the folder, PocketSphinx and those of services', async () => {
  // The model name `a:b` contains the separator of the ids, `gone` is a service that doesn't
  // exist, and `junk` has the wrong form and must be left out of the list.
  const serviceModels = [{ serviceId: 'test', modelId: 'a:b' }, { serviceId: 'gone', modelId: 'c' }, 'junk']
  const engine = await loadEngine({ ...withWhisper, serviceModels, modelBaseUrl: 'http://127.0.0.1/m/' })
  // An unfinished download must neither count as the model nor get an entry of its own.
  writeFileSync(join(modelFolder, 'ggml-small.bin.downloading'), '')
  const { models } = await engine.call<ModelList>('checkModelExists')
  expect(models.map(({ id, status }) => `${id} ${status}`)).toEqual([
    'ggml-base.bin not-downloaded',
    'ggml-small.bin not-downloaded',
    'ggml-large-v3-turbo-q5_0.bin not-downloaded',
    'ggml-scripted.bin downloaded',
    'pocketsphinx-en downloaded',
    'service:test:a:b downloaded',
    'service:gone:c not-downloaded',
  ])
  expect(models[0]?.downloadLink).toBe('http://127.0.0.1/m/ggml-base.bin')
})

// The third case passes this test file itself, which exists but isn't a recording.
test.each([
  [{ modelId: 'ggml-base.bin' }, /Whisper base isn't downloaded/],
  [{ modelId: '../ggml-x.bin' }, /no recognition model/],
  [{ inputFile: import.meta.filename }, /holds no sound/],
  [{ inputFile: '/nowhere.wav' }, /nowhere.wav doesn't exist/],
  [{ inputFile: null }, /invalid options \(inputFile\)/],
])('%o fails', async (options, message) => {
  // The options are spread last, so a case can replace the working recording with its own
  // `inputFile`.
  await expect(transcribe(await loadEngine(), { inputFile: recording(buzz(1)), ...options })).rejects.toThrow(
    message,
  )
})

test('job folders that a killed host has left are removed', async () => {
  const pluginDataDir = scratchFolder()
  mkdirSync(join(pluginDataDir, 'jobs/1-abc'), { recursive: true })
  // Loading alone has to remove the folder; no job is started here.
  await loadEngine({ pluginDataDir })
  expect(existsSync(join(pluginDataDir, 'jobs/1-abc'))).toBe(false)
})

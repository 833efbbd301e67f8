// Speaking and transcribing with the built-in engines, through the bridge and their screens.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { writeScriptedModel } from '../../engines/whisper/testing/scripted-model'
import { buzz, secondsOf, writeRecording } from '../../engines/whisper/testing/speech-samples'
import type { Transcript } from '../../engines/whisper/transcript'
import { readProcessOutput } from '../../main/platform'
import { shareApp, startApp } from '../app'
import { callEngine, downloadMedia, jobProcesses, speak } from '../plugins/engine-calls'
import { startFileServer } from '../plugins/file-server'
import { newFolder } from '../plugins/plugin-page'
import { addModels, showScreen } from '../plugins/service-models'
import { isRunning } from '../processes'
import type { RunningApp } from '../running-app'
import { startChatService } from '../stand-ins/start-chat-service'

/**
 * This is the folder that the shared app's dialog returns when the model test presses Move.
 */
const modelFolder = newFolder()
const app = shareApp({ builtinPlugins: 'real', dialogs: [modelFolder] })
const service = await startChatService()
afterAll(() => service.stop())

const SENTENCE = 'People come here to read books.'
/**
 * Each call writes into a new folder, so recordings of the same name do not replace one another.
 */
const recording = (seconds: number) => writeRecording(join(newFolder(), 'talk.wav'), [buzz(seconds)])
const transcribe = (running: RunningApp, options: object) =>
  callEngine<Transcript>(running, 'Whisper', 'transcript', options)

/**
 * The log is emptied after the models are added, so a test finds only the requests that it caused
 * itself.
 */
async function addServiceModels(title: string, ...modelIds: string[]) {
  await addModels(app().page, service.url, title, ...modelIds)
  await service.clearLog()
}

test('a spoken text in a downloaded video is transcribed with its words and times, and reported live', async () => {
  const speech = await speak(app(), 'SystemVoices', { text: SENTENCE, fileFormat: 'wav', fileName: 'words' })
  const served = newFolder()
  // A plain picture of 45 seconds, long enough to outlast the speech that starts at 35 seconds.
  const picture = ['-f', 'lavfi', '-i', 'color=s=64x64:r=5:d=45']
  await readProcessOutput('ffmpeg', [
    ...picture,
    '-i',
    speech,
    '-af',
    'adelay=35000',
    join(served, 'talk.mp4'),
  ])
  // The file name expected below comes from the title of this page, not from the name of the
  // video.
  writeFileSync(join(served, 'talk.html'), '<title>A talk</title><video src="talk.mp4"></video>')
  const site = await startFileServer(served)
  onTestFinished(site.stop)
  const inputFile = await downloadMedia(app(), `${site.url}/talk.html`)
  expect(basename(inputFile)).toBe('A talk.mp4')

  // The handle refers to the array inside the page. The handler goes on filling it during the
  // transcription, and its contents are fetched only at the end.
  const events = await app().page.evaluateHandle(() => {
    const received: unknown[] = []
    SIVU.handlePluginEvent('Whisper', (_event, message) => received.push(message), 'journey')
    return received
  })
  const { transcription } = await transcribe(app(), { inputFile, uuid: 'trip' })
  expect(transcription).toMatchObject([{ text: 'people come here to read books' }])
  // With a precision of 0 the difference must be below half a second, so from about 34.7 to 35.7
  // passes. A time near 0 would mean that the silence before the speech was dropped from the
  // count.
  expect(secondsOf(String(transcription[0]?.timestamps.from))).toBeCloseTo(35.2, 0)
  // Only the end of the events is fixed: the segment comes before the final progress, and the last
  // report is 100.
  expect((await events.jsonValue()).slice(-3)).toEqual([
    { type: 'segment', data: { uuid: 'trip', segment: transcription[0] } },
    { type: 'transcriptProgress', data: { uuid: 'trip', progress: expect.any(Number) } },
    { type: 'transcriptProgress', data: { uuid: 'trip', progress: 100 } },
  ])
})

test('a Whisper model is downloaded on the screen, moved, used and deleted', async () => {
  const { page } = app()
  const served = newFolder()
  for (const name of ['base', 'small'])
    writeScriptedModel(join(served, `ggml-${name}.bin`), [[0, 4, [' The', ' whale', '.']]])
  const server = await startFileServer(served)
  onTestFinished(server.stop)
  // There is one entry for each of the two downloads of this model, from the screen and from the
  // agent. Both stall, so each is still running when it is cancelled.
  server.script('/ggml-small.bin', { stallAfter: 1_000_000 }, { stallAfter: 1_000_000 })
  const row = (name: string) => page.getByRole('row', { name: `Whisper ${name}` })
  const press = (name: string, button: string) => row(name).getByRole('button', { name: button }).click()

  await showScreen(app().page, 'Speech recognition')
  await page.getByLabel('Download from').fill(server.url)
  await press('small', 'Download') // The click takes the focus from the address field, which saves it.
  await expect.poll(() => server.requests).toMatchObject([{ isOpen: true }])
  await press('small', 'Cancel')
  // Cancelling has to close the connection to the server too, not just change the row on the
  // screen.
  await expect.poll(() => server.requests).toMatchObject([{ isOpen: false }])

  const byAgent = callEngine(app(), 'Whisper', 'downloadModel', { modelId: 'ggml-small.bin', uuid: 'agent' })
  // The expectation is attached before the cancel. A rejection that arrived with nobody listening
  // would be reported as unhandled and fail the run.
  const cancelled = expect(byAgent).rejects.toThrow('Cancelled')
  // The cancel must meet a download that has begun, so the second request is awaited first.
  await expect.poll(() => server.requests).toHaveLength(2)
  await callEngine(app(), 'Whisper', 'cancel', { uuid: 'agent' })
  await cancelled

  await showScreen(app().page, 'Speech recognition')
  await press('base', 'Download')
  await row('base').getByText('Downloaded').waitFor()
  await page.getByRole('button', { name: 'Move…' }).click()
  await expect.poll(() => page.getByLabel('Model folder').inputValue()).toBe(modelFolder)
  // The exact list shows that the finished model was moved, and that the two cancelled downloads
  // left nothing to move along.
  expect(readdirSync(modelFolder)).toEqual(['ggml-base.bin'])
  expect((await transcribe(app(), { inputFile: recording(6) })).transcription).toMatchObject([
    { text: 'The whale.' },
  ])

  await press('base', 'Delete')
  // The first press only turns the button into this question; the second one deletes.
  await press('base', 'Really delete?')
  await row('base').getByRole('button', { name: 'Download' }).waitFor()
  expect(readdirSync(modelFolder)).toEqual([])
})

test('an hour is sent to the model of a service in pieces', async () => {
  await addServiceModels('Speech recognition', 'timed')
  // Each minute begins with another sound, because the service is asked only once about equal pieces.
  const minutes = Array.from({ length: 60 }, (_, minute) => buzz(60).fill(Buffer.from([0, minute]), 0, 3200))
  const { transcription } = await transcribe(app(), {
    inputFile: writeRecording(join(newFolder(), 'hour.wav'), minutes),
    modelId: 'service:own:timed',
  })
  // The hour takes seven requests, so a piece is a little under nine minutes on average, and each
  // request carries the key.
  expect((await service.log()).map(({ auth }) => auth)).toEqual(Array(7).fill('Bearer sk-4711'))
  // The last time lies in the last ten seconds of the hour, so the times of a piece are counted
  // from the start of the recording and not from the start of the piece.
  expect(transcription.at(-1)?.timestamps.to).toMatch(/^00:59:5/)
  // The page can read the plugin settings, and the key must not be among them.
  expect(JSON.stringify(await app().page.evaluate(() => SIVU.plugin.getPluginsConfig()))).not.toContain(
    'sk-4711',
  )
})

test('a voice is designed, and then cloned for another text', async () => {
  await addServiceModels('Qwen3-TTS on your server', 'Q-VoiceDesign', 'Q-Base')
  const design = { modeType: 'voice-design', voiceDesignInstruct: 'Calm and deep', sampleRate: 24000 }
  const sample = await speak(app(), 'Qwen3TTS', {
    ...design,
    text: SENTENCE,
    fileName: 'new',
    fileFormat: 'wav',
  })
  // The designed sample is registered as a voice with the id mine, which the next call addresses
  // as sivu_mine.
  await app().page.evaluate((asset) => SIVU.file.writeTTSVoiceAssetsManifest([asset]), {
    id: 'mine',
    filePath: sample,
    refText: SENTENCE,
  })
  await speak(app(), 'Qwen3TTS', { text: 'Good morning.', voice: 'sivu_mine', fileFormat: 'mp3' })
  // The array must match in length, so there are exactly two requests. The second one carries the
  // bytes of the sample and the text spoken in it, which were taken from the registered voice.
  expect((await service.log()).map(({ body }) => body)).toMatchObject([
    { model: 'Q-VoiceDesign', task_type: 'VoiceDesign', instructions: 'Calm and deep' },
    {
      model: 'Q-Base',
      task_type: 'Base',
      ref_text: SENTENCE,
      ref_audio: `data:audio/wav;base64,${readFileSync(sample, 'base64')}`,
    },
  ])
})

test('cancelled jobs and those whose host is killed leave no process and no partial file', async () => {
  // This test kills its host, so it cannot use the app that the other tests share.
  const own = await startApp({ builtinPlugins: 'real' })
  const outputDir = newFolder()
  const inputFile = await speak(own, 'SystemVoices', { text: `${SENTENCE} `.repeat(60), fileFormat: 'wav' })
  // The text is long enough that the speech is still being made when the cancel or the kill comes.
  const text = `${SENTENCE} `.repeat(3000)
  async function startJobs() {
    // Both jobs are meant to fail. Settling them together keeps their rejections handled and lets
    // the test read both reasons.
    const outcomes = Promise.allSettled([
      speak(own, 'SystemVoices', {
        text,
        signalId: 'speech',
        outputDir,
        fileName: 'long',
        fileFormat: 'mp3',
      }),
      transcribe(own, { inputFile, outputDir, uuid: 'transcript' }),
    ])
    await expect.poll(() => jobProcesses(own).length).toBeGreaterThanOrEqual(3) // Flite, ffmpeg and PocketSphinx
    // The promise is wrapped in an object because an async function that returned it directly
    // would wait for the jobs to end. The processes are noted now, while they run.
    return { outcomes, processes: jobProcesses(own) }
  }

  const { outcomes } = await startJobs()
  // The settings of a plugin change while its job runs, and the job must still be found by the
  // cancel that follows.
  await own.page.evaluate(() => SIVU.plugin.setPluginsConfig({ Whisper: { changed: true } }))
  await own.page.evaluate(() => SIVU.plugin.ttsCancel('SystemVoices', 'speech'))
  await callEngine(own, 'Whisper', 'cancelProcess', { processId: 'transcript', uuid: 'transcript' })
  expect(await outcomes).toMatchObject(Array(2).fill({ reason: { message: 'Cancelled' } }))
  await expect.poll(() => jobProcesses(own)).toEqual([])

  const { processes } = await startJobs()
  // A process cannot react to SIGKILL, so the host gets no chance to stop its children itself.
  own.host.kill('SIGKILL')
  await own.ended
  // The processes noted before the kill are checked one by one, until none of them is left.
  await expect.poll(() => processes.filter(isRunning)).toEqual([])
  // Both rounds wrote to this folder, so it also shows that the cancelled jobs of the first round
  // cleaned up.
  expect(readdirSync(outputDir)).toEqual([])
})

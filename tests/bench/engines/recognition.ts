/*
 * Measures speech recognition by the application. PocketSphinx gets real clips, so its mistakes
 * can be counted and set beside those of the program alone. Whisper gets scripted models, so only
 * time, memory, pauses and cancelling are measured there, not its words. The recordings repeat the
 * same clips up to the wanted length, and the models have to be in the user data before the first
 * transcription.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeScriptedModel } from '../../../engines/whisper/testing/scripted-model'
import { readingClips, wordErrorRate, writeRecording } from '../../../engines/whisper/testing/speech-samples'
import type { Transcript } from '../../../engines/whisper/transcript'
import { readProcessOutput } from '../../../main/platform'
import { callEngine } from '../../plugins/engine-calls'
import type { RunningApp } from '../../running-app'
import { type Figure, timed } from '../figure'
import { cancelTime, peakMemory, standstillDuring } from './job-figures'

/**
 * The length of all clips together, from which the number of repetitions follows.
 */
const CLIPS_SECONDS = 25

/** Loads the model, and recognises the same 30 s ten times. */
const BARE_WHISPER = `
  const { WhisperContext } = require('./node_modules/@spader/node-whisper-cpp-x64-linux-cpu-gnu/bins/whisper-addon.node')
  const whisper = new WhisperContext({ model: process.argv[1], use_gpu: false })
  const pcm = Float32Array.from({ length: 30 * 16000 }, (_, at) => 0.1 * Math.sin(at / 9))
  ;(async () => { for (let i = 0; i < 10; i++) await whisper.transcribe({ pcm, language: 'auto', threads: 4 }) })()`

export async function measureRecognition(app: RunningApp, folder: string): Promise<Figure[]> {
  const { clips } = readingClips()
  // Repeats the clips to fill the minutes: 5 give 300 / 25 = 12 rounds, 10 give 24 and 180 give
  // 432.
  const reading = (minutes: number) =>
    writeRecording(
      join(folder, `${minutes}.wav`),
      Array.from({ length: Math.round((minutes * 60) / CLIPS_SECONDS) }, () => clips).flat(),
    )
  const transcribe = (inputFile: string, modelId: string, uuid?: string) =>
    callEngine<Transcript>(app, 'Whisper', 'transcript', { inputFile, modelId, uuid })
  // The path is kept because the bare program loads the same model file. It hears 30 s ten times,
  // which makes the same 5 minutes.
  const base = writeModel(app, 'base')
  writeModel(app, 'toy')
  const [fiveMinutes, tenMinutes, threeHours] = [reading(5), reading(10), reading(180)]

  const figures = await measurePocketSphinx(app, folder)
  figures.push({
    what: 'Whisper of size "base", 5 minutes',
    value: (await timed(() => transcribe(fiveMinutes, 'ggml-base.bin'))) / 1000,
    unit: 's',
    bare: {
      what: 'whisper.cpp alone',
      value: (await timed(() => readProcessOutput(process.execPath, ['-e', BARE_WHISPER, base]))) / 1000,
    },
    ratioLimit: 1.5,
  })
  // Ten minutes set the yardstick: if memory grew with the length, three hours would take far more
  // than twice as much.
  const short = await peakMemory(app, () => transcribe(tenMinutes, 'ggml-toy.bin'))
  // The memory is sampled inside the recording of the pauses, so the three hours are transcribed
  // only once for both figures.
  const standstill = await standstillDuring(app, 'transcript', async () => {
    const value = await peakMemory(app, () => transcribe(threeHours, 'ggml-toy.bin'))
    figures.push({
      what: 'Memory, three hours of sound',
      value,
      unit: 'MB',
      bare: { what: 'ten minutes', value: short },
      ratioLimit: 2,
    })
  })
  // The cancelled job combines the longest recording with the model "base", so that it is still at
  // work when the call comes.
  return [
    ...figures,
    standstill,
    await cancelTime(app, 'Whisper', (id) => transcribe(threeHours, 'ggml-base.bin', id)),
  ]
}

/**
 * Writes the model where the application looks for it. The file name has to equal the modelId of
 * the calls, such as ggml-base.bin.
 */
function writeModel({ userData }: RunningApp, size: 'toy' | 'base'): string {
  const folder = join(userData, 'models/whisper')
  mkdirSync(folder, { recursive: true })
  const path = join(folder, `ggml-${size}.bin`)
  writeScriptedModel(path, [[0, 4, [' The', ' whale', ' answers', '.']]], size)
  return path
}

/**
 * Lets the application and the program alone hear the same clips, and compares both texts with
 * what was really said.
 */
async function measurePocketSphinx(app: RunningApp, folder: string): Promise<Figure[]> {
  const { clips, text } = readingClips()
  // The application gets a WAV file, the program the bare samples without a header.
  const [inputFile, raw] = [writeRecording(join(folder, 'clips.wav'), clips), join(folder, 'clips.raw')]
  writeFileSync(raw, Buffer.concat(clips))
  // Filled in by the timed functions below, since timed returns only the milliseconds.
  const recognised = { ours: '', bare: '' }
  const bareMs = await timed(async () => {
    recognised.bare = String(await readProcessOutput('pocketsphinx_continuous', ['-infile', raw]))
  })
  const ms = await timed(async () => {
    const options = { inputFile, modelId: 'pocketsphinx-en' }
    const { transcription } = await callEngine<Transcript>(app, 'Whisper', 'transcript', options)
    // Joined with spaces, so that the last word of a segment doesn't merge with the first of the
    // next.
    recognised.ours = transcription.map((segment) => segment.text).join(' ')
  })
  return [
    {
      what: 'PocketSphinx, words wrong',
      value: wordErrorRate(text, recognised.ours) * 100,
      unit: '%',
      limit: 35,
      bare: { what: 'the program alone', value: wordErrorRate(text, recognised.bare) * 100 },
    },
    {
      what: 'PocketSphinx, 25 s of speech',
      value: ms / 1000,
      unit: 's',
      bare: { what: 'the program alone', value: bareMs / 1000 },
      ratioLimit: 1.5,
    },
  ]
}

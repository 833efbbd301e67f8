/*
 * Runs the speech requests with a scripted plugin that writes a real tone at 48,000 Hz in two
 * channels, and examines the results with the audio probe. Each test gets a new output folder, so
 * an exact listing reveals files that a conversion or a failure has left behind. The mock also
 * counts its calls, which shows whether an earlier output was reused or the plugin was asked
 * again.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { OperationOptions } from '../../../base/plugin/instance'
import { userDataFolder } from '../../host'
import { probeAudioFormat } from '../audio/probe'
import { makeTone } from '../audio/testing/tone'
import { report, scriptedPlugin } from './testing/scripted-plugin'

const { operations, ask, pushes, pluginDir } = scriptedPlugin('Speaker')

let outputDir: string
beforeEach(() => {
  outputDir = mkdtempSync(join(userDataFolder(), 'speech-'))
  operations.synthesize = vi.fn(({ outputPath, onProgress }: OperationOptions) => {
    report(onProgress, { stage: 'processing' })
    // Without an `outputPath` the plugin chooses its own file, as it must when the request has no
    // file name.
    return makeTone(String(outputPath ?? join(outputDir, 'own.wav')), 48_000, 2)
  })
})
const speak = (request: object) =>
  ask('ttsGenerate', 'Speaker', { text: 'Hello', fileFormat: 'wav', signalId: 's', outputDir, ...request })

// A rate below 48,000 leads to a conversion. In the third row the whole name own.wav is kept and
// gets the format added, hence own.wav.wav. An equal or absent rate leaves the file and its two
// channels alone.
test.each([
  [{ fileName: 'a', sampleRate: 24_000 }, 'a.wav', { sampleRate: 24_000, channels: 1, codec: 'pcm_s16le' }],
  [{ fileName: 'a', sampleRate: '24000', fileFormat: 'mp3' }, 'a.mp3', { sampleRate: 24_000, codec: 'mp3' }],
  [{ sampleRate: 16_000 }, 'own.wav.wav', { sampleRate: 16_000 }],
  [{ fileName: 'a', sampleRate: 48_000 }, 'a.wav', { sampleRate: 48_000, channels: 2 }],
  [{}, 'own.wav', { sampleRate: 48_000, channels: 2 }],
])('speech for %j ends as %s', async (request, name, format) => {
  expect(await speak(request)).toEqual({ success: true, data: join(outputDir, name) })
  // A single entry means that the source is gone when the converted file has another name.
  expect(readdirSync(outputDir)).toEqual([name])
  expect(await probeAudioFormat(join(outputDir, name))).toMatchObject(format)
  expect(pushes()).toEqual([{ type: 'tts:progress', data: { stage: 'processing', signalId: 's' } }])
})

test('earlier outputs are returned unless the request wants a new one', async () => {
  // Without a file name, the sample is looked up by voice and speed, here 'ann' and 1.
  const sample = join(pluginDir, 'temp/ann_1.wav')
  mkdirSync(join(pluginDir, 'temp'))
  for (const path of [sample, join(outputDir, 'a.wav')]) writeFileSync(path, 'earlier')
  expect(await speak({ voice: 'ann', speed: 1 })).toEqual({ success: true, data: sample, newFile: false })
  expect(await speak({ fileName: 'a', useCache: true })).toMatchObject({ data: join(outputDir, 'a.wav') })
  expect(operations.synthesize).not.toHaveBeenCalled()

  expect(await speak({ voice: 'ann', speed: 1, newFile: true })).toMatchObject({
    success: true,
    newFile: true,
  })
  // The file a.wav exists, but without `useCache` it is made again, which is the second call of
  // the plugin.
  expect(await speak({ fileName: 'a' })).toMatchObject({ success: true })
  expect(operations.synthesize).toHaveBeenCalledTimes(2)
})

test('a pause is silent, and joins speech unchanged', async () => {
  const path = String(await ask('ttsPause', 'pause'))
  expect(await probeAudioFormat(path)).toEqual({ sampleRate: 16_000, channels: 1, codec: 'pcm_s16le' })
  // One second of 16-bit mono sound at 16,000 Hz takes 32,000 bytes. Reading from the end keeps
  // the header out of the check.
  const samples = readFileSync(path).subarray(-32_000)
  expect(samples.every((byte) => byte === 0)).toBe(true)
})

test('a failed synthesis leaves no file that a later request would reuse', async () => {
  operations.synthesize = ({ outputPath }) => {
    // The plugin fails after it has begun to write, so the request has to remove the file.
    writeFileSync(String(outputPath), 'half')
    throw new Error('Cancelled')
  }
  expect(await speak({ fileName: 'a' })).toEqual({ success: false, error: 'Cancelled' })
  expect(readdirSync(outputDir)).toEqual([])
})

// The second row has a harmless file name, and only the format would lead out of the folder.
test.each([{ fileName: '../a' }, { fileName: 'a', fileFormat: 'wav/../../b' }])(
  '%j is refused',
  async (names) => {
    expect(await speak(names)).toEqual({ success: false, error: expect.stringContaining('is no name') })
    // This request has no failure reply, so the refusal arrives as a rejection.
    await expect(ask('ttsParagraphSynthesis', [], { fileFormat: 'wav', ...names })).rejects.toThrow(
      'is no name',
    )
    expect(operations.synthesize).not.toHaveBeenCalled()
  },
)

/*
 * Checks conversion, probing and joining by running ffmpeg on tones that makeTone writes, then
 * probing the results. The tests that write files use a new folder per test, reached through `at`,
 * while `workFiles` looks into the shared parent of the joins' work folders. The join tests cover
 * formats that differ, awkward file names, parallel joins, a missing segment and a stop.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { ffmpeg, getAppPaths, userDataFolder } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { convertToWav, mergeAudioSegments, probeAudioDuration, probeAudioSampleRate } from '.'
import { probeAudioFormat } from './probe'
import { makeTone } from './testing/tone'

ownUserData()
let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(userDataFolder(), 'audio-'))
})
const at = (name: string) => join(folder, name)
/**
 * The folder comes into being with the first join, so this throws when it is called before one.
 */
const workFiles = () => readdirSync(join(getAppPaths().temp.path, 'ffmpeg'))

// For wav the codec follows the rate: 44100 stays at 16 bits, 48000 is the first to get 24 and
// 96000 the first to get 32.
test.each([
  [44_100, 'wav', 'pcm_s16le'],
  [48_000, 'wav', 'pcm_s24le'],
  [96_000, 'wav', 'pcm_s32le'],
  [24_000, 'mp3', 'mp3'],
  [22_050, 'webm', 'vorbis'],
  [16_000, 'm4a', 'aac'],
])('a conversion to %i Hz %s is mono %s', async (sampleRate, container, codec) => {
  // The output name has no extension, so the format can only come from the container argument.
  await convertToWav(await makeTone(at('in.wav'), 48_000, 2), at('out'), sampleRate, container)
  expect(await probeAudioFormat(at('out'))).toEqual({ sampleRate, channels: 1, codec })
})

// The picture has a stream, but not an audio one, so the probe finds no rate.
test('a picture has no sample rate', async () => {
  await ffmpeg.run(['-f', 'lavfi', '-i', 'color=size=8x8', '-frames:v', '1', at('a.png')])
  await expect(probeAudioSampleRate(at('a.png'))).rejects.toThrow('无法获取音频采样率')
})

// The odd segment comes first because ffmpeg takes the format of the whole list from its first
// file. The last name would add a second entry to the list if it were written there as it is.
test.each<[string, string, number, number]>([
  ['the same format', 'b.wav', 16_000, 1],
  ['another rate', 'b.wav', 24_000, 1],
  ['another codec', 'b.mp3', 16_000, 1],
  ['two channels', 'b.wav', 16_000, 2],
  ['an apostrophe in its name', "it's.wav", 16_000, 1],
  ['a line break in its name', "b'\nfile 'a.wav", 16_000, 1],
])('a segment with %s is joined at its full length', async (_, name, sampleRate, channels) => {
  const segments = [await makeTone(at(name), sampleRate, channels), await makeTone(at('a.wav'))]
  expect(await mergeAudioSegments(segments, at('out.wav'))).toBe(at('out.wav'))
  // Two tones of one second each; the second argument allows a deviation of less than 0.05
  // seconds.
  expect(await probeAudioDuration(at('out.wav'))).toBeCloseTo(2, 1)
  expect(await probeAudioSampleRate(at('out.wav'))).toBe(16_000)
  expect(segments.every(existsSync)).toBe(true)
  expect(workFiles()).toEqual([])
})

// Equal segments at 16000 Hz are listed unchanged, and so they aren't reduced to mono.
test('two joins into one folder do not disturb each other, and equal stereo segments stay stereo', async () => {
  const tone = await makeTone(at('a.wav'), 16_000, 2)
  const outputs = await Promise.all([
    mergeAudioSegments([tone], at('one.wav')),
    mergeAudioSegments([tone, tone, tone], at('three.wav')),
  ])
  expect(await Promise.all(outputs.map(probeAudioDuration))).toEqual([1, 3])
  expect(await probeAudioFormat(at('three.wav'))).toMatchObject({ channels: 2 })
})

test('a missing segment fails the join and leaves the earlier output', async () => {
  writeFileSync(at('out.wav'), 'earlier')
  // The missing file fails its probe, which is only logged, and then its conversion, which ends
  // the join before the output is touched.
  const segments = [await makeTone(at('a.wav')), at('gone.wav')]
  await expect(mergeAudioSegments(segments, at('out.wav'))).rejects.toThrow('gone.wav')
  expect(readFileSync(at('out.wav'), 'utf8')).toBe('earlier')
  expect(workFiles()).toEqual([])
})

test('a join that is stopped ends at once and leaves nothing', async () => {
  const stop = new AbortController()
  // A rate of 24000 Hz forces a conversion of the three segments.
  const segments = await Promise.all(['a', 'b', 'c'].map((name) => makeTone(at(`${name}.wav`), 24_000)))
  const joining = mergeAudioSegments(segments, at('out.wav'), stop.signal)
  setTimeout(() => stop.abort(), 50)
  await expect(joining).rejects.toThrow('aborted')
  expect([existsSync(at('out.wav')), workFiles()]).toEqual([false, []])
})

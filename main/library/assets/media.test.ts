/*
 * Checks the conversion and inspection of media on sounds and videos that the fixtures generate,
 * with nothing replaced by a mock here. Media is named either by its path within a workspace or by
 * a path outside the library, which chosen() registers before a request uses it. The results are
 * judged by the bytes of the WAV or PNG and by the files left in the folders.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { range } from 'es-toolkit'
import { expect, test } from 'vitest'
import { rememberOutsideFiles } from '../disk/outside-files'
import { ensureTempFolder } from '../disk/temp-files'
import { makeSound, makeVideo, temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { mediaRequests, readFrame, readVideoInfo } from './media'

const place = temporaryLibrary()
const { 'file.mediaToWav': mediaToWav, 'file.audioFileToWav': audioFileToWav } = mediaRequests
const { 'file.getAudioDuration': getAudioDuration } = mediaRequests
const chosen = async (name: string) => {
  const path = join(place.sources, name)
  await rememberOutsideFiles([path])
  return path
}

test('the facts of a video, and its picture at one second', async () => {
  // ffmpeg can read %d in a name as a pattern for numbered files, so this name must be taken
  // literally.
  const [film, flash] = [join(place.sources, '100%d.mp4'), join(place.sources, 'flash.mp4')]
  makeVideo(film, 2)
  makeVideo(flash, 0.4)
  const info = await readVideoInfo(film)
  expect(info).toMatchObject({ duration: 2, format: expect.stringContaining('mp4'), codec: 'h264' })
  expect(info.bitrate).toBeGreaterThan(0)
  // Bytes 1 to 3 of every PNG file are these letters.
  expect((await readFrame(film)).subarray(1, 4).toString()).toBe('PNG')
  expect(await readFrame(flash)).toHaveLength(0)
})

test('media becomes speech recognition’s WAV beside it, also in another workspace', async () => {
  const other = join(place.root, 'other')
  writeWorkspaces({ current: place.library, other })
  makeSound(join(other, 'my.talk.mp3'), 1)
  // The name is cut at its first dot, so "talk" is lost as well.
  const wav = join(other, 'my_16000.wav')
  expect(await mediaToWav({ path: '/my.talk.mp3', workspaceId: 'other' })).toBe(wav)
  const header = readFileSync(wav)
  // A WAV header holds the number of channels at byte 22 and the sample rate at byte 24.
  expect({ channels: header.readUInt16LE(22), hertz: header.readUInt32LE(24) }).toEqual({
    channels: 1,
    hertz: 16000,
  })
  expect(await getAudioDuration(wav)).toBeCloseTo(1, 1)
})

test('sounds keep their times in a film that was cut out of a longer one, starts in silence and has a gap', async () => {
  const film = await chosen('film.mkv')
  // The filter drops all sound except that of seconds 3 and 8, and the offset lets the film's
  // times begin at 100 seconds.
  makeVideo(film, 10, [
    ...['-f', 'lavfi', '-i', 'sine=duration=10', '-af', 'aselect=eq(floor(t)\\,3)+eq(floor(t)\\,8)'],
    ...['-output_ts_offset', '100'],
  ])
  const wav = readFileSync(await mediaToWav({ path: film }))
  // One second has 16,000 samples of 2 bytes, so second 3 is probed from byte 3.5 * 32,000 =
  // 112,000. A hundred samples in a row cover more than one wave, so a peak is among them.
  const isLoud = (second: number) =>
    range(100).some((sample) => wav.readInt16LE((second + 0.5) * 32_000 + 2 * sample) > 1000)
  // If the gaps were closed up, the two sounds would follow each other at the start.
  expect(range(9).filter(isLoud)).toEqual([3, 8])
})

test('each conversion of a sound file is a new temporary file', async () => {
  const sound = await chosen('a:b.mp3')
  makeSound(sound, 0.2)
  // The spaces around the path are trimmed, and the colon becomes a dash in the new name.
  const first = await audioFileToWav(` ${sound} `)
  expect(basename(first)).toMatch(/^a-b-\d+_16000\.wav$/)
  expect(await audioFileToWav(sound)).not.toBe(first)
  expect(readdirSync(await ensureTempFolder())).toHaveLength(2)
})

test('what is no media fails with the reason, and leaves no file', async () => {
  const text = await chosen('text.mp3')
  writeFileSync(text, 'no sound')
  await expect(mediaToWav({ path: text })).rejects.toThrow('text.mp3: Invalid')
  await expect(getAudioDuration(text)).rejects.toThrow('text.mp3: Invalid')
  await expect(audioFileToWav(await chosen('none.mp3'))).rejects.toThrow('Audio source file not found')
  const film = await chosen('silent.mp4')
  makeVideo(film, 0.4)
  await expect(mediaToWav({ path: film })).rejects.toThrow('The file has no sound')
  // Neither failed conversion left a WAV file, and none.mp3 was only registered, never written.
  expect(readdirSync(place.sources)).toEqual(['silent.mp4', 'text.mp3'])
})

// @vitest-environment jsdom
import '../../dev/test-dom'
import { expect, test } from 'vitest'
import { Playback } from './playback'

test.each([
  ['a film that was cut out of a longer one', 100],
  ['the same with a late sound, where the browser begins', 103],
])('%s begins at 0, also when a quote is opened before it is loaded', async (_, place) => {
  const video = document.createElement('video')
  const playback = new Playback()
  playback.attach(video, 'file:///film.mkv')
  // The beginning isn't known yet, so this only stores 4; findStart later moves the element to 100
  // + 4.
  playback.seek(4)
  Object.assign(video, { currentTime: place })
  Object.defineProperty(video, 'duration', { value: 116 })
  // The file's answer of 100 wins over the element's place of 103, which leaves a duration of 116
  // - 100 = 16.
  await playback.findStart(async () => 100)
  expect([video.currentTime, playback.currentTime, playback.duration]).toEqual([104, 4, 16])

  video.currentTime = 107.5
  expect(playback.exactTime).toBe(7.5)
  // 7.5 - 20 is negative, so the seek stops at the beginning.
  playback.seekBy(-20)
  expect([video.currentTime, playback.currentTime]).toEqual([100, 0])
})

// @vitest-environment jsdom
import '../../dev/test-dom'
import { expect, test } from 'vitest'
import { Playback } from './playback'

test('a film that was cut out of a longer one begins at 0, also when a quote is opened before it is loaded', () => {
  const video = document.createElement('video')
  const playback = new Playback()
  playback.attach(video, 'file:///film.mkv')
  playback.seek(4)
  Object.assign(video, { currentTime: 100 }) // Where the browser puts it.
  Object.defineProperties(video, { readyState: { value: 1 }, duration: { value: 116 } })
  video.dispatchEvent(new Event('durationchange'))
  expect([video.currentTime, playback.currentTime, playback.duration]).toEqual([104, 4, 16])

  video.currentTime = 107.5
  expect(playback.exactTime).toBe(7.5)
  playback.seekBy(-20)
  expect([video.currentTime, playback.currentTime]).toEqual([100, 0])
})

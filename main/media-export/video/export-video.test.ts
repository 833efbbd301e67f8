/*
 * Exports small generated films through the request handlers and examines the resulting files with
 * ffmpeg. The platform and the window are fakes: the save dialog answers with `chosenPath`, or
 * else with the suggested name inside the temporary folder, and the window records what is pushed
 * to it. The tests share that folder, `chosenPath` and the recorded pushes, so several of them
 * write the same file names, and an export whose progress is examined needs a task id of its own.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { MediaExportPayload } from '../../../bridge/media-export'
import { ffmpeg, type Handlers } from '../../host'
import { FakePlatform, FakeWindow } from '../../host/testing/fake-platform'
import { HeadlessPages } from '../../platform/window/hidden-pages'
import { mediaExportRequests } from '..'
import { findRedBox, makeFilm } from '../testing/films'

// The apostrophe must not end the name of a script in a filter.
const folder = mkdtempSync(join(tmpdir(), "sivu-film's-"))
const at = (name: string) => join(folder, name)
// Keeps the scripts and cards of the exports inside the test folder, where some tests look for
// them.
process.env.SIVU_USER_DATA = at('user-data')
mkdirSync(at('user-data'))

const hiddenPages = new HeadlessPages()
afterAll(async () => {
  await hiddenPages.close()
  rmSync(folder, { recursive: true })
})

const window = new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })
let chosenPath = ''
const requests = mediaExportRequests({
  platform: {
    ...new FakePlatform(),
    hiddenPages,
    dialogs: { save: async ({ defaultPath = '' }) => chosenPath || at(defaultPath) },
  } as never,
  window,
}) as Required<Handlers>

/** A red box in the middle, 10 % above the lower edge. */
const payloadOf = (film: string): MediaExportPayload => ({
  src: at(film),
  isAudio: false,
  transcriptItems: [{ start: 0.5, end: 1.5, text: 'Hello' }],
  subtitleStyle: { backgroundColor: '#FF0000', backgroundOpacity: 1 },
})

/**
 * Sets the answer of the save dialog before the request asks for it. Without a task id the export
 * makes up its own.
 */
function exportTo(name: string, payload: MediaExportPayload, taskId?: string) {
  chosenPath = at(name)
  return requests['file.exportVideoWithSubtitles'](payload, { mode: 'fast' }, taskId)
}

const H264_AAC = ['-c:v', 'libx264', '-c:a', 'aac']

// Each row has the file, the arguments that make it, the expected picture size and the expected
// sound codecs. `-map 0` takes only the grey picture, hence no sound. Sizes must be even for
// yuv420p, so 321 by 181 becomes 322 by 182. Pixels of 4/3 widen 320 to 426.67, which ends as 426.
// The PCM track can't be copied and comes out as AAC.
test.each([
  ['silent.mp4', [...'-map 0 -c:v libx264'.split(' ')], [320, 180], []],
  ['short-sound.mp4', ['-af', 'atrim=end=0.5', ...H264_AAC], [320, 180], ['aac']],
  ['odd.mp4', ['-vf', 'scale=321:181,format=yuv444p', ...H264_AAC], [322, 182], ['aac']],
  ['wide-pixels.mp4', ['-vf', 'setsar=4/3', ...H264_AAC], [426, 180], ['aac']],
  ['old.avi', ['-c:v', 'mpeg4', '-c:a', 'mp3'], [320, 180], ['mp3']],
  ['cut-out.mkv', ['-output_ts_offset', '100', ...H264_AAC], [320, 180], ['aac']],
  [
    'two-tracks.mov',
    [...'-map 0 -map 1 -map 1 -c:v libx264 -c:a:0 aac -c:a:1 pcm_s16le'.split(' ')],
    [320, 180],
    ['aac', 'aac'],
  ],
])('%s keeps its shape, its length and all its sound', async (name, args, size, codecs) => {
  const [width, height] = size as [number, number]
  await makeFilm(at(name), ...args)
  expect(await exportTo('out.mp4', payloadOf(name))).toEqual({
    success: true,
    filePath: at('out.mp4'),
    renderMode: 'overlay',
  })
  const { streams, format } = await ffmpeg.probe(at('out.mp4'))
  expect(streams[0]).toMatchObject({ width, height, codec_name: 'h264' })
  expect(streams.slice(1).map(({ codec_name }) => codec_name)).toEqual(codecs)
  // The tolerance is 0.05 seconds. Half a second of sound must not shorten the picture, and
  // timestamps that start at 100 must not lengthen the film.
  expect(Number(format.duration)).toBeCloseTo(2, 1)
  // Equal hashes show that the packets of the first track were copied and not encoded again.
  if (codecs.length) expect(await hashSound(at('out.mp4'))).toBe(await hashSound(at(name)))

  // The cue lasts from 0.5 to 1.5, so the box must be there at 1 and gone at 1.6. In a picture 180
  // high its lower edge belongs at 162. If no box is found, the zeros fail the comparison with the
  // middle.
  const box = (await findRedBox(at('out.mp4'), 1)) ?? { left: 0, right: 0, bottom: 0 }
  expect(Math.abs((box.left + box.right) / 2 - width / 2)).toBeLessThan(3)
  expect(Math.abs(box.bottom - 0.9 * height)).toBeLessThan(3)
  expect(await findRedBox(at('out.mp4'), 1.6)).toBeUndefined()
})

/** Returns the hash of the packets in the first sound track, which must be copied. */
const hashSound = async (path: string) =>
  String(await ffmpeg.run(['-i', path, '-map', '0:a:0', '-c', 'copy', '-f', 'md5', '-']))

test('a film that was filmed upright is exported upright', async () => {
  await makeFilm(at('lying.mp4'), ...H264_AAC)
  // Only the metadata changes here: the stored picture stays 320 by 180 and players turn it.
  await ffmpeg.run(['-i', at('lying.mp4'), '-c', 'copy', '-metadata:s:v', 'rotate=90', at('upright.mp4')])
  await exportTo('out.mp4', payloadOf('upright.mp4'))
  const [picture] = (await ffmpeg.probe(at('out.mp4'))).streams
  expect(picture).toMatchObject({ width: 180, height: 320 })
  // A rotation left in the metadata would make players turn the upright picture once more. The box
  // should end at 0.9 * 320 = 288.
  expect(picture?.side_data_list).toBeUndefined()
  const box = await findRedBox(at('out.mp4'), 1)
  expect(Math.abs((box?.bottom ?? 0) - 288)).toBeLessThan(3)
})

test('a film without a background behind its subtitles is drawn by ffmpeg', async () => {
  await makeFilm(at('plain.mp4'), ...H264_AAC)
  const payload = payloadOf('plain.mp4')
  // The letters themselves are red here, so `findRedBox` finds the text. With no background, one
  // language and the fast mode, nothing asks for the overlay.
  payload.subtitleStyle = { textColor: '#FF0000', strokeWidth: 0, fontSize: 120, backgroundOpacity: 0 }
  expect(await exportTo('out.mp4', payload)).toMatchObject({ success: true, renderMode: 'ffmpeg' })
  expect(await findRedBox(at('out.mp4'), 1)).toBeDefined()
  expect(await findRedBox(at('out.mp4'), 1.6)).toBeUndefined()
  // The script is deleted when the export ends.
  expect(readdirSync(at('user-data/temp/media-subtitle-export'))).toEqual([])
})

test('a damaged card is drawn again', async () => {
  const cards = at('user-data/SivuData/cache/media-subtitle-overlay')
  await makeFilm(at('again.mp4'), ...H264_AAC)
  await exportTo('out.mp4', payloadOf('again.mp4'))
  // The first export left its cards here. The second one has the same cue and style, so it would
  // meet the damaged files if it relied on the cache.
  for (const name of readdirSync(cards)) writeFileSync(join(cards, name), 'damaged')
  expect(await exportTo('out.mp4', payloadOf('again.mp4'))).toMatchObject({ success: true })
  expect(await findRedBox(at('out.mp4'), 1)).toBeDefined()
})

/**
 * The film of 2 seconds plays 301 times, which makes about ten minutes, and the noise is hard to
 * compress. The export is therefore still running when a test cancels it. Copying the packets
 * keeps the preparation short.
 */
async function makeLongFilm(name: string) {
  await makeFilm(at('short.mp4'), '-vf', 'noise=alls=40:allf=t', ...H264_AAC)
  await ffmpeg.run(['-stream_loop', '300', '-i', at('short.mp4'), '-c', 'copy', '-y', at(name)])
}

/** Returns the percentages that were pushed to the window for one export. */
const progressOf = (taskId: string) =>
  window.pushes.flatMap(([, payload]) => {
    const { data } = payload as { data: { taskId: string; progress: number } }
    return data.taskId === taskId ? [data.progress] : []
  })

// The last column is the progress to wait for before cancelling, and 0 means not to wait.
test.each([
  ['while its cards are laid out', 'early', 0],
  ['while ffmpeg runs', 'late', 1],
])('an export that is cancelled %s leaves everything as it was', async (_, taskId, percent) => {
  await makeLongFilm('long.mp4')
  writeFileSync(at('earlier.mp4'), 'earlier')
  const names = readdirSync(folder)
  const cancel = () => requests['file.cancelVideoWithSubtitlesExport'](taskId)

  const exporting = exportTo('earlier.mp4', payloadOf('long.mp4'), taskId)
  // The start of an attempt pushes exactly 1, so a higher number shows that ffmpeg has reported
  // progress.
  await expect.poll(() => percent === 0 || Math.max(...progressOf(taskId)) > percent).toBe(true)
  // The export registers its id only after the dialog has answered and the two files were
  // compared. Until then cancelling returns false, so it is repeated.
  await expect.poll(cancel, { interval: 5 }).toBe(true)
  expect(await exporting).toEqual({
    success: false,
    canceled: true,
    error: 'Render cancelled',
    renderMode: 'ffmpeg',
  })
  expect(cancel()).toBe(false)
  // The same names as before mean that no partial film stayed beside the target.
  expect(readdirSync(folder)).toEqual(names)
  expect(readFileSync(at('earlier.mp4'), 'utf8')).toBe('earlier')
})

test('a film that cannot be read fails with the reason, and replaces nothing', async () => {
  // The name contains "cancelled", yet the answer must be a failure and not a cancellation.
  writeFileSync(at('noise-cancelled.mp4'), 'noise')
  writeFileSync(at('earlier.mp4'), 'earlier')
  const answer = await exportTo('earlier.mp4', payloadOf('noise-cancelled.mp4'))
  expect(answer).toEqual({
    success: false,
    renderMode: 'ffmpeg',
    error: expect.stringMatching(/Invalid data found/),
    reason: expect.objectContaining({ code: 'recordingDamaged' }),
  })
  expect(readFileSync(at('earlier.mp4'), 'utf8')).toBe('earlier')
})

test('a long title is shortened for the file, and a name that is too long fails before the film is written', async () => {
  await makeFilm(at('talk.mp4'), ...H264_AAC)
  // The title has 120 characters of 3 bytes each in UTF-8. The target below has 90 of them, 270
  // bytes, where many file systems allow 255. The suggested name keeps 16 * 4 + 2 = 66 characters,
  // which are 198 bytes.
  const payload = { ...payloadOf('talk.mp4'), sourceFileName: '長い題名'.repeat(30) }
  expect(await exportTo('長'.repeat(90), payload, 'long')).toMatchObject({ success: false })
  // Each attempt to encode pushes progress when it starts, so an empty list shows that none began.
  expect(progressOf('long')).toEqual([])
  chosenPath = ''
  expect(await requests['file.exportVideoWithSubtitles'](payload, { mode: 'fast' }, undefined)).toMatchObject(
    {
      success: true,
      filePath: expect.stringMatching(/\/(長い題名){16}長い_subtitled\.mp4$/),
    },
  )
})

test('a film is never replaced by its own export', async () => {
  await makeFilm(at('own.mp4'), ...H264_AAC)
  // The paths differ, but both lead to the same file, so comparing the names would not be enough.
  symlinkSync(at('own.mp4'), at('link.mp4'))
  const before = readFileSync(at('own.mp4'))
  expect(await exportTo('link.mp4', payloadOf('own.mp4'))).toMatchObject({ success: false })
  expect(readFileSync(at('own.mp4')).equals(before)).toBe(true)
})

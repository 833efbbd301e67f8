/*
 * Checks the subtitle files with the programs that read them, rather than only by their text.
 * ffmpeg reads SRT and LRC, a headless browser reads WebVTT, and libass draws an ASS script whose
 * pixels are then counted. One set of awkward cues serves the first two checks. The last tests run
 * the whole export with a fake dialog, sharing a temporary folder and a recording that the first
 * of them creates.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, expect, test } from 'vitest'
import type { MediaExportPayload, SubtitleFileFormat } from '../../../bridge/media-export'
import { ffmpeg } from '../../host'
import { HeadlessPages } from '../../platform/window/hidden-pages'
import { prepareExportRenderProps } from '../render-props'
import { buildSubtitleFileContent, exportSubtitleFile } from './export-subtitle-file'

const folder = mkdtempSync(join(tmpdir(), 'sivu-subtitles-'))
const hiddenPages = new HeadlessPages()
// The pages and the folder are shared by the tests, so they are cleaned up once, at the end.
afterAll(async () => {
  await hiddenPages.close()
  rmSync(folder, { recursive: true })
})

const contentOf = (format: SubtitleFileFormat, payload: Partial<MediaExportPayload>) =>
  buildSubtitleFileContent(format, prepareExportRenderProps({ src: '', isAudio: false, ...payload }))

const cue = (start: number, end: number, text: string) => ({ start, end, text })

/**
 * Each cue holds something that a format could mistake for syntax: markup characters, a blank line
 * inside the text, an arrow, braces with a backslash, or a leading LRC time. One has only white
 * space, and the last starts after more than an hour.
 */
const hostileCues = [
  cue(1, 2, 'x < 3 and y > 2 && z'),
  cue(3, 4.25, 'above\r\n \r\nbelow'),
  cue(5, 6, 'from --> to'),
  cue(7, 8, ' \n '),
  cue(9, 10, 'C:\\new {or}'),
  cue(3725.5, 3726, '[00:01.00] 第一行\n第二行'),
]
/**
 * The blank cue is missing on purpose. Starts are cut to whole seconds, so 3725.5 is expected as
 * 01:02:05.
 */
const readCues = [
  ['00:00:01', 'x < 3 and y > 2 && z'],
  ['00:00:03', 'above\nbelow'],
  ['00:00:05', 'from --> to'],
  ['00:00:09', 'C:\\new {or}'],
  ['01:02:05', '[00:01.00] 第一行\n第二行'],
]

test.each(['srt', 'lrc'] as const)('ffmpeg reads every cue of %s', async (format) => {
  const path = join(folder, `hostile.${format}`)
  writeFileSync(path, contentOf(format, { transcriptItems: hostileCues }))
  // Converting both formats to SRT lets one pattern read the results.
  const copy = String(await ffmpeg.run(['-i', path, '-c', 'copy', '-f', 'srt', '-']))
  // The text ends at the first empty line, so a blank line left inside a cue would cut it short
  // and fail the test. Invisible characters are dropped, and " / " counts as a line break.
  const cues = [...copy.matchAll(/^(\S+),\d+ --> .*\n([\s\S]*?)\n\n/gm)].map(([, start, text]) => [
    start,
    text
      ?.replaceAll(/[\u2060\0]/g, '')
      .replaceAll(' / ', '\n')
      .trim(), // ffmpeg ends an LRC file with a zero
  ])
  expect(cues).toEqual(readCues)
})

test('a browser reads every cue of WebVTT', async () => {
  // Base64 can contain "+", "/" and "=", hence the encoding when it goes into the address.
  const track = Buffer.from(contentOf('vtt', { transcriptItems: hostileCues })).toString('base64')
  const page = await hiddenPages.open(
    `data:text/html,<video><track src="data:text/vtt;base64,${encodeURIComponent(track)}">`,
  )
  // The handlers are set before the mode, because showing the track is what makes the browser load
  // it. `getCueAsHTML` resolves the escapes, so the text can be compared with the original.
  const cues = await page.run(`new Promise((resolve, reject) => {
    const track = document.querySelector('track')
    track.onerror = () => reject(new Error('The track was refused'))
    track.onload = () => resolve([...track.track.cues].map((cue) =>
      [new Date(cue.startTime * 1000).toISOString().slice(11, 19), cue.getCueAsHTML().textContent]))
    track.track.mode = 'showing'
  })`)
  expect(cues).toEqual(readCues)
})

/** Draws the first cue in white on green and returns, for each row of the picture, which colours are in it. */
async function drawWithLibass(payload: Partial<MediaExportPayload>) {
  // The script has the size of the picture, so its units are pixels. Only the frame at time 0 is
  // drawn, which means that the first cue has to start there.
  writeFileSync(join(folder, 'drawn.ass'), contentOf('ass', { width: 640, height: 360, ...payload }))
  const pixels = await ffmpeg.run([
    ...['-f', 'lavfi', '-i', 'color=0x00FF00:size=640x360:duration=1'],
    ...['-vf', `ass=${join(folder, 'drawn.ass')},format=rgb24`, '-frames:v', '1', '-f', 'rawvideo', '-'],
  ])
  return Array.from({ length: 360 }, (_, row) => {
    const colours = { white: 0, black: 0 }
    // Three bytes make a pixel. The green background has little red and much green, so high red
    // reveals the white text and low green the black outline or box.
    for (let at = row * 640 * 3; at < (row + 1) * 640 * 3; at += 3) {
      const [red = 0, green = 0] = pixels.subarray(at, at + 2)
      if (red > 200) colours.white++
      if (green < 50) colours.black++
    }
    return colours
  })
}

test('libass draws a backslash as it stands, and no box without a background', async () => {
  const rows = await drawWithLibass({
    transcriptItems: [cue(0, 1, 'C:\\new')],
    subtitleStyle: { backgroundOpacity: 0, fontSize: 60, strokeWidth: 0 },
  })
  // Without any white, both searches return -1 and the height is 0, which the lower limit catches.
  // A backslash read as a line break would exceed the upper one.
  const heightOfText = rows.findLastIndex(({ white }) => white > 0) - rows.findIndex(({ white }) => white > 0)
  expect(heightOfText).toBeGreaterThan(10)
  expect(heightOfText).toBeLessThan(35) // two lines have 60
  // Not zero, because `toStyleLine` keeps an outline of at least 1 even for a stroke width of 0.
  expect(Math.max(...rows.map(({ black }) => black))).toBeLessThan(80) // the letters' outlines alone
})

test('an ASS script in two languages', () => {
  // The third cue has no length and must leave no line. The font name contains a line break that
  // would split the style.
  const script = contentOf('ass', {
    transcriptItems: [cue(0, 1.9996, 'one\neins'), cue(2, 3, 'two'), cue(4, 4, 'never')],
    subtitleMode: 'bilingual',
    subtitleStyle: { fontFamily: '"Noto\nSans", serif', animationPreset: 'slide-up', strokeColor: '#abc' },
    translationSubtitleStyle: { textColor: '#FFD76A', fontSize: 24 },
  })
  const tags = '{\\an2\\move(640,684,640,648,0,320)\\fad(120,100)}'
  expect(script.split('\n').filter((line) => /^(PlayRes|Style|Dialogue)/.test(line))).toEqual([
    'PlayResX: 1280',
    'PlayResY: 720',
    'Style: Default,Noto Sans,32,&H00FFFFFF,&H00FFFFFF,&H00CCBBAA,&HAD000000,-1,0,0,0,100,100,0,0,3,2,1.28,2,20,20,20,1',
    'Style: Translation,Noto Sans,24,&H006AD7FF,&H006AD7FF,&H00CCBBAA,&HAD000000,-1,0,0,0,100,100,0,0,3,2,0.96,2,20,20,20,1',
    `Dialogue: 0,0:00:00.00,0:00:01.99,Default,,0,0,0,,${tags}one\\N{\\rTranslation}eins`,
    `Dialogue: 0,0:00:02.00,0:00:03.00,Default,,0,0,0,,${tags}two`,
  ])
})

const exportTo = (chosen: string | undefined, payload: Partial<MediaExportPayload>) =>
  exportSubtitleFile(
    { save: async () => chosen },
    { src: pathToFileURL(join(folder, 'sound.wav')).href, isAudio: true, ...payload },
    { format: 'lrc' },
  )

test('the file gets the extension of its format, and replaces only what the dialog has named', async () => {
  const transcriptItems = [cue(61, 62, 'now')]
  // The recording must exist, or `checkExportPayload` refuses it. The next test relies on this
  // file too.
  await ffmpeg.run(['-f', 'lavfi', '-i', 'sine=duration=1', join(folder, 'sound.wav')])
  writeFileSync(join(folder, 'talk.lrc'), 'earlier')
  const answers = await Promise.all(
    ['talk.txt', 'song.LRC'].map((name) => exportTo(join(folder, name), { transcriptItems })),
  )
  expect(answers).toMatchObject([
    { success: true, filePath: join(folder, 'talk (2).lrc') },
    { success: true, filePath: join(folder, 'song.LRC') },
  ])
  expect(readFileSync(join(folder, 'song.LRC'), 'utf8')).toBe('[01:01.00]now')
  expect(readFileSync(join(folder, 'talk.lrc'), 'utf8')).toBe('earlier')
})

test('what cannot be exported is refused before the dialog', async () => {
  // An empty answer from the dialog would count as canceled, so the errors expected for the first
  // three prove that the check came first. The fourth passes it and is then canceled.
  const answers = await Promise.all([
    exportTo('', { src: '' }),
    exportTo('', { src: 'https://a.example/talk.mp4' }),
    exportTo('', {}),
    exportTo(undefined, { transcriptItems: [cue(0, 1, 'one')] }),
  ])
  expect(answers).toMatchObject([
    { success: false, error: '缺少视频文件路径' },
    { success: false, error: '视频文件不存在' },
    { success: false, error: '当前视频暂无可导出的字幕' },
    { success: false, canceled: true, format: 'lrc' },
  ])
})

/*
 * Tests the engine from outside, with yt-dlp fetching pages from a local file server. Before the
 * tests, ffmpeg makes a short clip and derives a song, a poster and a DASH stream from it; `site`
 * then serves them to all tests. Most tests go through `call`, which starts an engine for each
 * call, while those that look at events or processes keep the engine they started. The choice of a
 * track and the scrolling captions are tested directly on their functions.
 */
import { once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { basename, dirname, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { ffmpeg } from '../../main/host'
import { ownUserData } from '../../main/host/testing/own-user-data'
import { type FileServer, startFileServer } from '../../tests/plugins/file-server'
import type { EngineStatus } from '../common/engine-status'
import { engineLoader, scratchFolder } from '../common/testing/load-engine'
import { chooseTrack, parseSrt } from './subtitles'

ownUserData()
const startEngine = engineLoader('ytdlp')
/**
 * Holds what could do harm in a path or a yt-dlp template: a parent folder, a colon and a
 * placeholder. The plain name loses the first two, and keeps "%(id)s" as ordinary text.
 */
const TITLE = '../50% of %(id)s: 演讲'
const PLAIN_TITLE = '50% of %(id)s 演讲'

interface Download {
  path: string
  thumbnail?: string
}

let site: FileServer
beforeAll(async () => {
  const folder = scratchFolder()
  const at = (name: string) => join(folder, name)
  const sources = ['-f', 'lavfi', '-i', 'testsrc=s=64x64:r=5:d=3', '-f', 'lavfi', '-i', 'sine=d=3']
  await ffmpeg.run([...sources, '-pix_fmt', 'yuv420p', at('talk.mp4')])
  await ffmpeg.run(['-i', at('talk.mp4'), '-vn', at('song.mp3')])
  await ffmpeg.run(['-i', at('talk.mp4'), '-frames:v', '1', at('poster.jpg')])
  // Copies picture and sound into separate streams, cut into segments. This gives the tests a
  // download that must be joined and a fragment that can go missing.
  await ffmpeg.run(['-i', at('talk.mp4'), '-map', '0', '-c', 'copy', '-seg_duration', '1', at('dash.mpd')])
  // German stands before English in the page, so a default of English can't come from the order.
  // The two English cues overlap by half a second, and the list starts with the song, since only
  // the first item is downloaded.
  const files = {
    'page.html': `<meta charset="utf-8"><title>${TITLE}</title><video src="talk.mp4" poster="poster.jpg">
      <track kind="subtitles" srclang="de" src="de.vtt"><track kind="subtitles" srclang="en" src="en.vtt"></video>`,
    'list.html': '<title>List</title><audio src="song.mp3"></audio><video src="talk.mp4"></video>',
    'text.html': '<title>Only words</title>',
    'data.bin': 'no video at all',
    'de.vtt': 'WEBVTT\n\n00:00.500 --> 00:01.000\nHallo\n',
    'en.vtt': 'WEBVTT\n\n00:00.500 --> 00:02.000\n<b>R&amp;D</b>\nmatters\n\n00:01.500 --> 00:03.000\nBye\n',
  }
  for (const [name, content] of Object.entries(files)) writeFileSync(at(name), content)
  site = await startFileServer(folder)
})
afterAll(() => site.stop())

const call = async <T>(operation: string, page: string, options = {}) =>
  (await startEngine()).call<T>(operation, { url: `${site.url}/${page}`, ...options })
const codecsOf = async (path: string) =>
  (await ffmpeg.probe(path)).streams.map(({ codec_name }) => codec_name)

describe('videos', () => {
  test('an analysis names the page, and no stream, header or subtitle address', async () => {
    // The path is passed as an option of the call here. The analysis succeeds only because the
    // engine takes the program from its context and ignores this one.
    const analysis = await call('analyze', 'page.html', { programPath: '/bin/false' })
    expect(analysis).toMatchObject({
      title: TITLE,
      url: `${site.url}/page.html`,
      localFilename: `${PLAIN_TITLE}.mp4`,
      thumbnail: `${site.url}/poster.jpg`,
      subtitles: { en: [{ ext: 'vtt' }] },
    })
    expect(JSON.stringify(analysis)).not.toMatch(/talk\.mp4|en\.vtt|User-Agent|formats/)
  })

  test("a page's title becomes one plain name, and replaces neither the user's file nor another job's", async () => {
    const destination = scratchFolder()
    writeFileSync(join(destination, `${PLAIN_TITLE}.mp4`), 'mine')
    // Both jobs want the same name, which the user's file already has, so one gets " (2)" and the
    // other " (3)". Which gets which isn't fixed, so the test compares the sorted folder.
    const downloads = await Promise.all(
      [1, 2].map(() => call<Download>('downloadVideo', 'page.html', { destination })),
    )
    expect(readdirSync(destination).sort()).toEqual(
      [' (2).cover.jpg', ' (2).mp4', ' (3).cover.jpg', ' (3).mp4', '.mp4'].map((end) => PLAIN_TITLE + end),
    )
    expect(readFileSync(join(destination, `${PLAIN_TITLE}.mp4`), 'utf8')).toBe('mine')
    expect(await codecsOf(String(downloads[0]?.thumbnail))).toEqual(['mjpeg'])
  })

  test('two streams are joined, under one rising figure that is 100 only at the end', async () => {
    const engine = await startEngine()
    // The name tries to leave the folder and has the wrong extension. The dots and slashes go,
    // ".webm" is replaced by the ending of the real file, and "%(title)s" isn't expanded.
    const options = { url: `${site.url}/dash.mpd`, uuid: 'u1', filename: '../../%(title)s.webm' }
    const { path, thumbnail } = await engine.call<Download>('downloadVideo', options)
    expect([basename(path), dirname(dirname(path)), thumbnail]).toEqual([
      '%(title)s.mp4',
      join(engine.dataFolder, 'output'),
      undefined,
    ])
    expect(await codecsOf(path)).toEqual(['h264', 'aac'])
    const figures = engine.events.map(({ data }) => (data as { percentage: number }).percentage)
    expect(figures).toEqual(figures.toSorted((a, b) => a - b))
    expect(new Set(figures).size).toBeGreaterThan(4)
    // indexOf finds the first 100, so this also proves that no earlier report had it. While yt-dlp
    // runs, trackProgress stops at 99.
    expect(figures.indexOf(100)).toBe(figures.length - 1)
    expect(engine.events[0]).toMatchObject({ type: 'download:progress', data: { uuid: 'u1' } })
  })

  test.each(['song.mp3', 'list.html'])('of %s comes the sound alone', async (page) => {
    const outputDir = scratchFolder()
    const { path } = await call<Download>('downloadVideo', page, { outputDir, filename: 'Song' })
    expect([readdirSync(outputDir), await codecsOf(path)]).toEqual([['Song.mp3'], ['mp3']])
  })

  // The "; check" right after the bracket shows that the reason was cut clean, without the page's
  // address or yt-dlp's request to report the issue. For data.bin yt-dlp itself reports success,
  // and only the probe of the file finds no stream.
  test.each([
    ['gone.html', /\(Unable to download webpage: HTTP Error 404: Not Found\); check/],
    ['text.html', /\(Unsupported URL\); check/],
    ['data.bin', /^There is no video or sound/],
  ])('%s fails and leaves no file', async (page, message) => {
    const destination = scratchFolder()
    await expect(call('downloadVideo', page, { destination })).rejects.toThrow(message)
    // The folder stays empty because a path is reserved only after the media has been fetched and
    // probed.
    expect(readdirSync(destination)).toEqual([])
  })

  test('a video with a missing fragment is no success', async () => {
    // Thirty failures are more than the ten retries that yt-dlp makes for a fragment by default.
    site.script('/chunk-stream1-00002.m4s', ...Array(30).fill({ status: 404 }))
    await expect(call('downloadVideo', 'dash.mpd')).rejects.toThrow(/fragment/)
  })

  test('what is no web address never reaches the program', async () => {
    const engine = await startEngine()
    await expect(engine.call('analyze', { url: '--exec=id' })).rejects.toThrow('invalid options (url)')
    expect(engine.processIds).toEqual([])
  })

  test('another instance cancels a download in the middle of its file', async () => {
    const [engine, destination] = [await startEngine(), scratchFolder()]
    site.script('/talk.mp4', { stallAfter: 5000 })
    const options = { url: `${site.url}/page.html`, uuid: 'slow', destination }
    const outcome = expect(engine.call('downloadVideo', options)).rejects.toThrow(/^Cancelled$/)
    // Waits for the first progress report, so that the cancellation meets a download that is under
    // way.
    await expect.poll(() => engine.events.length).toBeGreaterThan(0)
    expect(await (await startEngine()).call('cancel', { uuid: 'slow' })).toBe(true)
    await outcome
    // The connection may close a little after the call has failed, hence the polling.
    await expect.poll(() => site.requests.filter(({ isOpen }) => isOpen)).toEqual([])
    expect([...readdirSync(destination), ...readdirSync(join(engine.dataFolder, 'jobs'))]).toEqual([])
  })
})

// The server notes the first byte of each connection, which in SOCKS is the version, and hangs up.
// The calls through it must therefore fail.
test('a SOCKS proxy is spoken to in version 5, also for the agent, and loopback goes past it', async () => {
  const versions: unknown[] = []
  const server = createServer((socket) =>
    socket.once('data', (greeting) => {
      versions.push(greeting[0])
      socket.end()
    }),
  ).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const [url, proxy] = ['http://192.0.2.1/film', `socks://127.0.0.1:${port}`]

  // This call succeeds although it names the proxy, since the file server is on loopback.
  await call('analyze', 'song.mp3', { proxy })
  expect(versions).toEqual([])
  await expect((await startEngine()).call('analyze', { url, proxy })).rejects.toThrow()
  const forAgent = await startEngine({ httpAgent: { proxy: { host: '127.0.0.1', port } } })
  await expect(forAgent.call('analyze', { url })).rejects.toThrow()
  expect(versions).toEqual([5, 5])
})

describe('subtitles', () => {
  test('they come as a file, as segments and as text', async () => {
    const outputPath = scratchFolder()
    const options = { outputPath, formats: ['vtt', 'srt'], generateJson: true, generateTxt: true }
    const result = await call<{ path: string }>('downloadSubtitle', 'page.html', options)
    // The first cue ends at 1.5 seconds instead of 2, where the next one begins. Its two lines
    // become one, without the bold tags.
    expect(result).toMatchObject({
      success: true,
      title: TITLE,
      jsonSubs: [
        { timestamps: { from: '00:00:00,500', to: '00:00:01,500' }, text: 'R&D matters' },
        { timestamps: { from: '00:00:01,500', to: '00:00:03,000' }, text: 'Bye' },
      ],
      pureTexts: 'R&D matters\nBye',
    })
    expect(readFileSync(result.path, 'utf8')).toMatch(/^WEBVTT\n\n00:00:00\.500 --> 00:00:01\.500\nR&amp;D/)
    expect(readdirSync(outputPath)).toEqual(['json', 'txt', 'vtt'].map((end) => `${PLAIN_TITLE}.en.${end}`))
  })

  test.each([
    ['page.html', 'choose one that it has (de, en)'],
    ['song.mp3', 'has no subtitles;'],
  ])('%s has none in French', async (page, message) => {
    await expect(call('downloadSubtitle', page, { lang: 'fr' })).rejects.toThrow(message)
  })

  // In turn: a chat is no language, and the author's German beats automatic English; "en" accepts
  // a regional variant; "zh_cn" matches "zh-Hans" by its first part; "-orig" marks the spoken
  // language, which goes before English.
  test.each([
    [['live_chat', 'de'], ['en'], undefined, { language: 'de', isAutomatic: false }],
    [['en-GB'], ['en'], 'en', { language: 'en-GB', isAutomatic: false }],
    [['de'], ['zh-Hans'], 'zh_cn', { language: 'zh-Hans', isAutomatic: true }],
    [['../x'], ['af', 'en', 'ja-orig'], undefined, { language: 'ja-orig', isAutomatic: true }],
  ])("of the author's %o and automatic %o, wanting %s gives %o", (own, automatic, wanted, expected) => {
    const tracks = (codes: string[]) => Object.fromEntries(codes.map((code) => [code, []]))
    expect(chooseTrack({ subtitles: tracks(own), automatic_captions: tracks(automatic) }, wanted)).toEqual(
      expected,
    )
  })

  // The second cue only repeats "one" and vanishes, and the third and fourth lose their first
  // line. "1984" must survive as text: a number counts as a cue's number only directly above a
  // line of times.
  test('scrolling captions say each line once', () => {
    const srt = ['one', 'one', 'one\ntwo', 'two\n1984']
      .map((text, index) => `${index + 1}\n00:00:0${index},000 --> 00:00:0${index + 1},000\n${text}\n`)
      .join('\n')
    expect(parseSrt(srt, true).map(({ text }) => text)).toEqual(['one', 'two', '1984'])
  })
})

test.each([
  [10, undefined],
  [100, expect.stringContaining('over 90 days old')],
  [undefined, expect.stringContaining('There is no program at')],
])("the settings' program, %s days old, gets the advice %o", async (days, advice) => {
  const programPath = join(scratchFolder(), 'my tools', 'yt-dlp')
  // Gives the date in the form of yt-dlp's versions, with points. Without days there is no version
  // and no file is written, which leads to the advice about the wrong path.
  const version =
    days && new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10).replaceAll('-', '.')
  mkdirSync(dirname(programPath))
  if (version) writeFileSync(programPath, `#!/bin/sh\necho ${version}\n`, { mode: 0o755 })
  const [status] = await (await startEngine({ programPath })).call<EngineStatus[]>('describeEngines')
  expect([status?.version, status?.advice?.en]).toEqual([version, advice])
})

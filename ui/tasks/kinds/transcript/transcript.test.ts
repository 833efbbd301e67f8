// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { FileTaskState, TaskFile } from '../../../common/task-types'
import { type Answers, fakeHost } from '../../../dev/fake-host'
import { FakeLibrary } from '../../../dev/fake-library'
import { toast } from '../../../kit'
import { createLibraryStores } from '../../../library'
import { WorkspaceSession } from '../../../library/session'
import type { PluginStore } from '../../../plugins'
import type { CancelOptions, TaskAttempt } from '../task-kind'
import { LiveSegments } from './live-segments'
import { transcript } from './transcript'

/**
 * Answers no by default, so a `false` from `confirmRetry` proves that the question was asked.
 */
const { confirm } = vi.hoisted(() => ({ confirm: vi.fn(async () => false) }))
// Only `confirm` is replaced. The rest of the kit stays real, since the cancel test spies on its
// `toast`.
vi.mock('../../../kit', async (importOriginal) => ({ ...(await importOriginal<object>()), confirm }))

/**
 * Each segment lasts one second: segment(1, 'a') runs from 1 to 2.
 */
const segment = (second: number, text: string) => ({ start: second, end: second + 1, text })
const NEW = [segment(0, 'new')]
/**
 * The old cue has the same times as the one in `NEW` and differs only in its text, which is enough
 * to make the cues count as different. `subtitleStyle` does not depend on cues and must survive
 * each test.
 */
const OLD_PARTS = {
  transcriptInfo: [segment(0, 'old')],
  'transcriptInfo.raw': [segment(0, 'o')],
  'transcriptInfo.original': [segment(0, 'older')],
  'translates.original': [['de-s', []]],
  translates: [['de-s', [{ text: 'alt' }]]],
  subtitleStyle: { fontSize: 20 },
}
/**
 * The name contains a colon, a slash and an extension, to show what the plugin gets as a file
 * name.
 */
const document = {
  fileId: 'talk',
  name: 'talk: part 1/2.mp4',
  path: '/media/talk/talk.mp4',
  workspaceId: 'B', // while A is shown
  classify: 'media',
}
/**
 * The fake library keys its parts as "<workspace><path>:<part>", so this is the prefix of the
 * parts that belong to `document`.
 */
const PLACE = 'B/media/talk/talk.mp4'
const outside = { fileId: 'x', name: 'lecture.mp4', path: '/data/lecture.mp4', classify: 'media' }

/**
 * Builds a library that already holds the old parts, and a host whose plugin succeeds. Answers in
 * `more` are spread last, so a test can replace any single one.
 */
async function setUp(file: TaskFile, more: Answers = {}) {
  const library = new FakeLibrary('A', 'B')
  const partsOf = () =>
    Object.fromEntries(
      [...library.parts].flatMap(([key, content]) => {
        // A part with null or undefined content is left out, so an emptied part, which shows up as
        // [], can be told from one that is gone.
        const [place, name = ''] = key.split(':')
        return place === PLACE && content !== undefined && content !== null ? [[name, content]] : []
      }),
    )
  for (const [name, content] of Object.entries(OLD_PARTS)) {
    library.parts.set(`${PLACE}:${name}`, content)
  }
  // The default plugin reply is wrapped twice, once by the host call and once by the plugin, so
  // that `recognize` has to unwrap both layers to find the segments.
  const { host, requests } = fakeHost({
    ...library.answers,
    'file.getTempDir': () => '/temp',
    'file.mediaToWav': () => '/library/talk_16000.wav',
    'file.audioFileToWav': () => '/temp/sound.wav',
    'file.deleteFile': () => undefined,
    'file.readFile': () => '{"raw":true}',
    'plugin.exec': () => ({
      success: true,
      data: { success: true, data: { segments: NEW, generatedFiles: ['/temp/talk.raw.json'] } },
    }),
    ...more,
  })
  const session = new WorkspaceSession({ next: async () => {}, skip() {} })
  const services = { host, pluginStore: {} as PluginStore, ...createLibraryStores(host, session) }
  await session.enter()
  // One controller serves all runs of a setup, so aborting it cancels each of them.
  const stop = new AbortController()
  const update = vi.fn()
  const start = (config: object = {}) => {
    const task = { batchId: 'run', fileData: file, config: { serviceId: 'Whisper', modelId: 'm', ...config } }
    // The attempt has no `waitForOwnWorkspace`, since a transcription doesn't call it. The write
    // names its workspace itself, here B while A is shown.
    const attempt = { task, signal: stop.signal, update }
    return transcript.run(attempt as unknown as TaskAttempt, services)
  }
  const cancel = (options: CancelOptions) => {
    const task = { batchId: 'run', fileId: 'talk', config: { serviceId: 'Whisper' } }
    return transcript.cancel?.(task as unknown as FileTaskState, services, options)
  }
  // Gives the arguments of each request with this name, in the order in which they were made.
  const calls = (name: string) => requests.filter(([request]) => request === name).map(([, ...args]) => args)
  return { start, stop, cancel, update, calls, partsOf }
}

test('a new transcript takes the place of the old one and of all that was made from it', async () => {
  const { start, update, calls, partsOf } = await setUp(document)
  await start()
  // The dependent parts must be present as empty lists. `mediaSubtitleArticleTranslates` appears
  // although it did not exist before, because it is emptied along with the others.
  expect(partsOf()).toEqual({
    transcriptInfo: NEW,
    'transcriptInfo.raw': '{"raw":true}',
    'transcriptInfo.original': [],
    'translates.original': [],
    mediaSubtitleArticleTranslates: [],
    translates: [],
    subtitleStyle: OLD_PARTS.subtitleStyle,
  })
  // "talk: part 1/2.mp4" loses its extension and its forbidden characters. `autoDetect` is true
  // because the config has no `maxLength`.
  expect(calls('plugin.exec')).toMatchObject([
    [
      'Whisper',
      'transcript',
      { inputFile: '/library/talk_16000.wav', outputFileName: 'talk part 1 2', autoDetect: true },
    ],
  ])
  expect(update).toHaveBeenLastCalledWith({ result: { transcription: NEW } })
  // The host merges these parts with whatever has changed since they were last read for editing.
  const readForEditing = calls('file.readFileData').flatMap(([, part, , isForEditing]) =>
    isForEditing ? part : [],
  )
  // Sorted, because the order of the three parallel reads does not matter.
  expect(readForEditing.sort()).toEqual(['mediaSubtitleArticleTranslates', 'transcriptInfo', 'translates'])
})

test('the same cues keep their translations', async () => {
  // This reply has one layer less and uses `transcription` instead of `segments`, so it also
  // covers the other shape. It lists no generated files, so the old raw part stays too.
  const data = { transcription: OLD_PARTS.transcriptInfo }
  const answers: Answers = { 'plugin.exec': () => ({ success: true, data }) }
  const { start, partsOf } = await setUp(document, answers)
  await start()
  expect(partsOf()).toEqual(OLD_PARTS)
})

// An empty result is no failure: the run resolves, hence the empty message. The other two fail at
// different layers, the second in the plugin's own reply and the third in the host call, where the
// empty message gives way to the general text.
test.each<[string, Answers, RegExp]>([
  ['finds nothing', { 'plugin.exec': () => ({ success: true, data: { segments: [] } }) }, /^$/],
  [
    'fails',
    { 'plugin.exec': () => ({ success: true, data: { success: false, message: 'No memory' } }) },
    /No memory/,
  ],
  ['is gone', { 'plugin.exec': () => ({ success: false, error: { message: '' } }) }, /Transcription failed/],
])('a plugin that %s leaves everything as it was', async (_, answers, message) => {
  const { start, partsOf } = await setUp(document, answers)
  const failure = await start().then(
    () => '',
    (error: Error) => error.message,
  )
  expect(failure).toMatch(message)
  expect(partsOf()).toEqual(OLD_PARTS)
})

// The number is how often the plugin may be called. A cancel during the conversion must stop the
// run before the plugin starts; one during recognition comes after the single call, and its
// segments must not be stored.
test.each<[string, unknown, number]>([
  ['file.mediaToWav', '/talk.wav', 0],
  ['plugin.exec', { success: true, data: { segments: NEW } }, 1],
])('after a cancel during "%s" nothing more happens', async (name, reply, pluginCalls) => {
  // `stop` is declared below, which works because this runs only once `start` has been called.
  const cancelAndReply = () => {
    stop.abort()
    return reply
  }
  const { start, stop, calls, partsOf } = await setUp(document, { [name]: cancelAndReply })
  await expect(start()).rejects.toThrow()
  expect(calls('plugin.exec')).toHaveLength(pluginCalls)
  expect(partsOf()).toEqual(OLD_PARTS)
})

test('a cancel tries the names of the method in turn, and says so when the plugin has stopped', async () => {
  const success = vi.spyOn(toast, 'success')
  // This plugin knows only the second name, so the third, `cancel`, must not be tried.
  const { cancel, calls } = await setUp(document, {
    'plugin.exec': (_id, method) =>
      method === 'cancelTranscript'
        ? { success: true, data: {} }
        : { success: false, error: { message: '' } },
  })
  await cancel({})
  await cancel({ silent: true })
  // Nothing is remembered between cancels, so the second one begins with the first name again.
  expect(calls('plugin.exec').map(([, method]) => method)).toEqual([
    ...['cancelProcess', 'cancelTranscript', 'cancelProcess', 'cancelTranscript'],
  ])
  // Only one message for two cancels, as the second was silent.
  expect(success.mock.calls).toEqual([['Transcription cancelled']])
})

test('outside files of one name run together, and their converted sound is deleted', async () => {
  const { start, calls, partsOf } = await setUp(outside)
  const config = { outputPath: '/data/sivu_transcript' }
  // Both runs start before either has released its name, so the second has to move on to
  // "lecture-2".
  await Promise.all([start(config), start(config)])
  expect(calls('plugin.exec').map(([, , options]) => options)).toMatchObject([
    { outputFileName: 'lecture', outputDir: config.outputPath },
    { outputFileName: 'lecture-2' },
  ])
  // Once for each run, while the parts of the library stay untouched.
  expect(calls('file.deleteFile')).toEqual([['/temp/sound.wav'], ['/temp/sound.wav']])
  expect(partsOf()).toEqual(OLD_PARTS)
})

test('a retry asks before it replaces the subtitles beside a recording outside the library', async () => {
  // The recording's name appears twice in the path: as the subfolder made from its path and as the
  // stem of the result file.
  const { host } = fakeHost({
    'file.pathExist': (path) => path === '/data/sivu_transcript/lecture/lecture.json',
  })
  const talk = { ...outside, name: 'talk.mp4', path: '/data/talk.mp4' }
  expect(await transcript.confirmRetry?.(talk, host)).toBe(true)
  // Must precede the retry of `outside`, which does call the mock.
  expect(confirm).not.toHaveBeenCalled()
  expect(await transcript.confirmRetry?.(outside, host)).toBe(false)
})

test('live segments replace those of the same time; a list replaces all', () => {
  const live = new LiveSegments()
  // The second segment at 1 takes the position of the first. The blank text and the plain string
  // are dropped.
  for (const one of [segment(1, 'a'), segment(2, 'b'), segment(1, 'A'), segment(3, ' '), 'text'])
    live.add(one)
  expect(live.list).toEqual([segment(1, 'A'), segment(2, 'b')])
  // A list also clears the remembered times, so the segment at 1 is new again and goes to the end.
  // The order is that of arrival, not of time.
  live.add([segment(5, 'c')])
  live.add(segment(1, 'd'))
  expect(live.list).toEqual([segment(5, 'c'), segment(1, 'd')])
})

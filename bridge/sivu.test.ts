/*
 * Checks the object that `buildSivu` puts over a connection, the raw host channel and the cleaning
 * of the media export payload. A fake connection takes the place of the host: it records what is
 * requested, and the tests push stream messages into it by hand. Calls are judged by the recorded
 * requests, and events by which handlers ran. Each test starts with a new connection, so it has to
 * build its own `sivu` after that.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Connection } from './connection'
import { sanitizeMediaExportPayload } from './sanitize'
import { buildHostChannel, buildSivu } from './sivu'
import type { PageFacts } from './wire/messages'

class FakeConnection implements Connection {
  readonly requests: [name: string, args: unknown[]][] = []
  readonly listeners: [stream: string, listener: (payload: unknown) => void][] = []

  /**
   * Each request resolves to undefined, so the tests can only check what was sent, not how an
   * answer is used.
   */
  async request(name: string, args: unknown[]) {
    this.requests.push([name, args])
    return undefined
  }
  send() {}
  requestAhead() {}
  on(stream: string, listener: (payload: unknown) => void) {
    // The entry is a new array, and removal finds it by identity. So the same listener can be
    // registered twice and each registration is removed on its own.
    const entry: (typeof this.listeners)[number] = [stream, listener]
    this.listeners.push(entry)
    return () => {
      this.listeners.splice(this.listeners.indexOf(entry), 1)
    }
  }
  push(stream: string, payload: unknown) {
    // Goes through a copy, because a listener may remove itself while it runs, which would shift
    // the list and skip the next one.
    for (const [name, listener] of [...this.listeners]) if (name === stream) listener(payload)
  }
}

const facts: PageFacts = {
  socketAddress: '',
  filesAddress: 'http://files/',
  windowId: 7,
  platform: 'linux',
  arch: 'x64',
}
let connection: FakeConnection
/**
 * Reads `connection` when it is called, so it gets the one that `beforeEach` made for the current
 * test.
 */
const sivuOn = (platform: string) => buildSivu(connection, { ...facts, platform })

beforeEach(() => {
  connection = new FakeConnection()
})

test('requests carry their arguments, reshaped where the table says so', async () => {
  const sivu = sivuOn('linux')
  const bytes = new Uint8Array([1])
  await sivu.setting.changeSetting('tray', { enabled: true })
  await sivu.file.exportPDf(bytes, 'a.pdf')
  // `extra` must not reach the host: the expected request has only `lineHeight` and `scale`.
  const layout = { lineHeight: 1.5, scale: 2, extra: true }
  await sivu.file.exportPdfFile('f', {}, layout)
  await sivu.file.saveTTSVoiceAsset(bytes)
  await sivu.file.writeTTSVoiceAssetsManifest([{ id: 'a' }])
  expect(connection.requests).toEqual([
    ['setting.changeSetting', ['tray', { enabled: true }]],
    ['file.exportPdf', [bytes, 'a.pdf']],
    ['file.exportPdfFile', ['f', {}, { lineHeight: 1.5, scale: 2 }]],
    ['file.saveTTSVoiceAsset', [{ data: bytes, fileName: undefined }]],
    ['file.writeTTSVoiceAssetsManifest', [{ assets: [{ id: 'a' }] }]],
  ])
  expect([sivu.app.getCurrentWindow(), sivu.app.getCurrentWindowId()]).toEqual([{ id: 7 }, 7])
})

test('a key has one handler, also when it moves to another plugin', () => {
  const sivu = sivuOn('linux')
  const [first, second] = [vi.fn(), vi.fn()]
  sivu.handleMessage(first, 'DataMessage')
  sivu.handleMessage(second, 'DataMessage')
  // Both calls use the key 'YtdlpEvent'. The second one must also end the subscription to the
  // first plugin, so message 'b' reaches nobody.
  sivu.handlePluginEvent('Ytdlp', first, 'YtdlpEvent')
  sivu.handlePluginEvent('Whisper', second, 'YtdlpEvent')
  connection.push('renderer-message', { type: 'a', data: 1 })
  connection.push('plugin-event:Ytdlp', { type: 'b', data: 2 })
  connection.push('plugin-event:Whisper', { type: 'c', data: 3 })
  expect(first).not.toHaveBeenCalled()
  expect(second.mock.calls.map(([, message]) => message.type)).toEqual(['a', 'c'])

  sivu.removeHandler('DataMessage')
  // Removing an unknown key must do nothing, not throw.
  sivu.removeHandler('never registered')
  connection.push('renderer-message', { type: 'd', data: 4 })
  expect(second).toHaveBeenCalledTimes(2)
})

test('a deep link that came before anybody listened is told once', () => {
  const sivu = sivuOn('linux')
  const link = { route: '/', params: {} }
  // The fake keeps no messages, so this link only survives if `buildSivu` subscribes at once and
  // holds it until the first handler comes.
  connection.push('deeplink-navigation', link)
  const [first, second] = [vi.fn(), vi.fn()]
  const stop = sivu.handleOpenUrl(first)
  sivu.handleOpenUrl(second)
  expect(first.mock.calls).toEqual([[link]])
  expect(second).not.toHaveBeenCalled()
  stop()
  connection.push('deeplink-navigation', link)
  expect(first).toHaveBeenCalledTimes(1)
  // The one call is the second link. The first was used up by `first`.
  expect(second).toHaveBeenCalledTimes(1)
})

test('the raw channel hands its listeners an event and the payload', () => {
  const listener = vi.fn()
  const stop = buildHostChannel(connection).on('update-status', listener)
  connection.push('update-status', { status: 'error' })
  stop()
  connection.push('update-status', { status: 'error' })
  expect(listener.mock.calls).toEqual([[expect.anything(), { status: 'error' }]])
})

// The parts are joined and then normalised: '/lib//x', '../y' and './z/' lose 'x' to the '..' and
// keep the last slash. A '..' at the root stays there, and an empty list gives '' rather than '.'.
test.each([
  ['linux', ['a', 'b', 'c.pdf'], 'a/b/c.pdf'],
  ['linux', ['/lib//x', '../y', './z/'], '/lib/y/z/'],
  ['linux', ['/', '..', 'a'], '/a'],
  ['linux', ['a', '..'], '.'],
  ['linux', [], ''],
  ['win32', ['C:/lib', 'a', 'c.pdf'], 'C:\\lib\\a\\c.pdf'],
])('getLocalPath on %s of %j', (platform, parts, path) =>
  expect(sivuOn(platform).getLocalPath(parts)).toBe(path),
)

test('the media export payload keeps only fields of the right type', () => {
  // `toStrictEqual` tells a missing field from one that is undefined, so this also checks that
  // such fields are removed.
  expect(sanitizeMediaExportPayload(null)).toStrictEqual({ src: '', isAudio: false })
  expect(
    sanitizeMediaExportPayload({
      src: '/a.mp4',
      isAudio: 1,
      subtitleMode: 'Original',
      transcriptItems: [{ start: '1.5', end: 'x' }, null],
      subtitleStyle: { anchor: 'middle', fontSize: '32', textColor: '#fff' },
    }),
  ).toStrictEqual({
    src: '/a.mp4',
    isAudio: true,
    transcriptItems: [
      { start: 1.5, end: 0, text: '' },
      { start: 0, end: 0, text: '' },
    ],
    subtitleStyle: { textColor: '#fff' },
  })
})

// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { fakeHost } from '../../dev/fake-host'
import { FakePlugins } from '../../dev/fake-plugins'
import { PluginStore } from '../plugin-store'
import { createPluginAPI } from './plugin-api'

/**
 * The fake host looks up its replies in answers, so a test can still add or replace a handler
 * after this call. The API is bound to plugin A.
 */
function setUp() {
  const plugins = new FakePlugins()
  const fake = fakeHost(plugins.answers)
  const store = new PluginStore(fake.host, fake.hostChannel, { settings: {} })
  return { ...fake, plugins, answers: plugins.answers, api: createPluginAPI('A', fake.host, store) }
}

test('settings that are read right after a change include that change', async () => {
  const { api, plugins } = setUp()
  plugins.config = { A: { a: 0, b: 2 }, B: { c: 3 } }
  // Both calls start before either has ended, so the read has to reflect a merge that is still
  // under way. Merging { a: 1 } into { a: 0, b: 2 } keeps b, and B's entry stays as it was.
  expect(await Promise.all([api.plugin.setConfig({ a: 1 }), api.plugin.getConfig()])).toEqual([
    { A: { a: 1, b: 2 }, B: { c: 3 } },
    { success: true, data: { a: 1, b: 2 } },
  ])
})

test('a name keeps one listener, until it is removed', () => {
  const { api, push } = setUp()
  const [first, second, named] = [vi.fn(), vi.fn(), vi.fn()]
  api.plugin.onEvent(first)
  // Names are trimmed and a missing name means "default", so this takes the place of the first
  // listener, which gets no message at all.
  api.plugin.onEvent(second, ' default ')
  const { remove } = api.plugin.onEvent(named, 'named')
  push('plugin-event:A', { type: 'tick', data: 1 })
  push('plugin-event:B', { type: 'tick', data: 2 })
  // The two listeners go in different ways: the named one by its own remove, the default one by
  // offEvent without a name. The message with data 3 then reaches nobody, and the one for B was
  // never meant for this plugin.
  remove()
  api.plugin.offEvent()
  push('plugin-event:A', { type: 'tick', data: 3 })
  const once = [[{ type: 'tick', data: 1 }]]
  expect([first, second, named].map(({ mock }) => mock.calls)).toEqual([[], once, once])
})

test('dialogs return their paths, or that they were cancelled', async () => {
  const { api, answers } = setUp()
  answers['file.rememberOutsideFiles'] = () => undefined
  const picked = (path: string) => ({ path, name: '', extension: '' })
  // No result stands for a cancelled dialog. With several files, filePath and path repeat the
  // first entry of filePaths.
  answers.openDialog = (_kind, _options, isMultiple) =>
    isMultiple ? [picked('/a'), picked('/b')] : undefined
  expect(await api.file.openFile()).toEqual({ success: false, canceled: true, filePaths: [] })
  expect(await api.file.openMultipleFiles()).toEqual({
    success: true,
    canceled: false,
    filePaths: ['/a', '/b'],
    filePath: '/a',
    path: '/a',
  })
})

test('the host may read what was picked in a dialog, and any absolute path', async () => {
  const { api, answers } = setUp()
  const chosen = new Set<string>()
  answers.openDialog = () => ({ path: '/picked.mp3', name: '', extension: '' })
  // This is the one way into the set of readable paths, so the fake host refuses a path that was
  // not reported to it first.
  answers['file.rememberOutsideFiles'] = (paths) => paths.forEach((path) => void chosen.add(path))
  answers['file.audioFileToWav'] = (path) => (chosen.has(path) ? '/a.wav' : '')
  answers['file.readFileUint8'] = (path) => (chosen.has(path) ? new Uint8Array(1) : null)
  await api.file.openFile()
  expect(await api.file.audioFileToWav('/picked.mp3')).toBe('/a.wav')
  // This path was never picked, so the bytes come back only if the API itself reports the path to
  // the host before it reads.
  expect(await api.file.readFileUint8('/made-by-the-plugin.png', true)).toEqual(new Uint8Array(1))
})

test('only UTF-8 is written, and failures are returned', async () => {
  const { api, answers, requests } = setUp()
  answers['file.saveExtFile'] = () => undefined
  expect(await api.file.writeFile('/a', 'x', 'latin1')).toEqual({
    success: false,
    error: 'Only utf-8 encoding is currently supported',
  })
  expect(await api.file.writeFile('/a', 'x', 'UTF8')).toEqual({ success: true, filePath: '/a' })
  // A single request for two calls: latin1 was refused before anything reached the host, while
  // UTF8 was accepted as another spelling of utf-8.
  expect(requests).toEqual([['file.saveExtFile', '/a', { fileName: '', ext: '', data: 'x' }, true]])
  // Neither of the next two calls has a handler, so the fake host fails them. File functions
  // return the error as text, exec returns it as an object with a message.
  expect(await api.file.readFile('/a')).toEqual({
    success: false,
    error: expect.stringContaining('No handler'),
  })
  expect(await api.plugin.exec('any')).toEqual({
    success: false,
    error: { message: expect.stringContaining('No handler') },
  })
})

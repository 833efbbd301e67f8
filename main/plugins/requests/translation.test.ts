/*
 * Drives the translation requests through the real handlers, with a plugin whose operations the
 * tests write themselves. A test sets `operations.translate`, sends a request with `ask`, and then
 * checks the reply, the messages pushed to the window or the files left on disk. Before each test
 * the operations are emptied and a new folder with one remembered document, a.pdf, is made outside
 * of the library.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { OperationOptions } from '../../../base/plugin/instance'
import { defaultLibraryPath, resolveUserDataPath, userDataFolder } from '../../host'
import { rememberOutsideFiles } from '../../library'
import { report, scriptedPlugin } from './testing/scripted-plugin'

const { operations, ask, pushes, window } = scriptedPlugin('Translator')

let folder: string
beforeEach(async () => {
  folder = mkdtempSync(join(userDataFolder(), 'outside-'))
  await rememberOutsideFiles([join(folder, 'a.pdf')])
  writeFileSync(join(folder, 'a.pdf'), 'the document')
})

/**
 * The fields of `request` replace the defaults whole. A `fileData` of `{}` therefore leaves no
 * path at all, which the last test relies on.
 */
const translateDocument = (request: object) =>
  ask('pluginTranslate', 'Translator', {
    fileData: { path: join(folder, 'a.pdf') },
    translateId: 'ja',
    ...request,
  })

/**
 * Only dual.pdf is written. The mono path is merely reported, which is enough because the handler
 * checks that a path was returned, not that the file exists. The output folder must already be
 * there, or the write throws.
 */
function writeTranslation({ outputPath }: OperationOptions) {
  const dualPath = join(String(outputPath), 'dual.pdf')
  writeFileSync(dualPath, 'translated')
  return { dualPath, monoPath: join(String(outputPath), 'mono.pdf') }
}

// The first field that isn't empty wins, and only then is it trimmed. In the last row the single
// space wins over "en", is trimmed to nothing and becomes "auto".
test.each([
  [{ sourceLang: ' de ', fromLanguage: 'en' }, 'de'],
  [{ sourceLanguage: '', formLanguage: 'fr' }, 'fr'],
  [{ sourceLanguage: ' ', fromLanguage: 'en' }, 'auto'],
])('the source language of %j is "%s", and nothing is streamed unasked', async (fields, sourceLanguage) => {
  operations.translate = vi.fn(() => ['Hallo'])
  expect(await ask('translate', 'Translator', { inputs: [], ...fields })).toEqual({
    success: true,
    data: ['Hallo'],
  })
  // An `onChunk` function among the options would fail this check, so it also proves that no
  // callback is passed without a stream. Keys with an undefined value are ignored.
  expect(operations.translate).toHaveBeenCalledWith({ inputs: [], sourceLanguage })
})

test('streamed pieces carry the stream options; one that can’t be sent is dropped', async () => {
  // The function can't be sent to a window, but dropping it doesn't end the loop, so "Hal" still
  // arrives. The empty list at the end makes the reply a failure although a piece was pushed.
  operations.translate = ({ onChunk }) => {
    for (const piece of [() => {}, 'Hal']) report(onChunk, piece)
    return []
  }
  const stream = { isStream: true, fileId: 'a' }
  expect(await ask('translate', 'Translator', { inputs: [] }, stream)).toEqual({ success: false })
  expect(pushes()).toEqual([{ type: 'translate:progress', data: { message: 'Hal', ...stream } }])
})

test('a translation is stopped when the window that asked closes', async () => {
  const cancelled = new Promise((resolve) => {
    operations.cancelRequest = (...args: unknown[]) => resolve(args)
  })
  // The window closes while the translation runs, when the listeners are already in place. The
  // translation ends only through `cancelRequest`, so without the stop this test would time out.
  operations.translate = () => {
    window.emit('closed', undefined)
    return cancelled
  }
  await ask('translate', 'Translator', { inputs: [], signalId: 'quick' })
  expect(await cancelled).toEqual(['translate', 'quick'])
})

test('a missing plugin is the full error; the hosted service without an account is a bare failure', async () => {
  expect(await ask('translate', 'SivuOcr', { inputs: [] })).toMatchObject({
    error: { message: 'Plugin not installed', code: expect.anything() },
  })
  expect(await ask('translate', 'Sivu/gpt', { inputs: [{ text: 'a' }] })).toEqual({ success: false })
  expect(await ask('stopTranslate', 'Sivu/gpt', 'job')).toBeUndefined()
})

test('a library document’s paths are relative, unless the request names an output folder', async () => {
  operations.translate = vi.fn((options: OperationOptions) => {
    // The plugin's own type "page" must not reach the window: the push below has "translatePlugin"
    // instead.
    report(options.onProgress, { percentage: 5, type: 'page' })
    return writeTranslation(options)
  })
  mkdirSync(join(defaultLibraryPath(), 'pdf'))
  const request = {
    fileData: { path: '/pdf/a.pdf', workspaceId: 'w', fileId: 'a' },
    signalId: 's',
    model: 'm',
  }
  expect(await translateDocument(request)).toEqual({
    success: true,
    signalId: 's',
    data: { dual: '/pdf/ja/dual.pdf', single: '/pdf/ja/mono.pdf', isAbsPath: false },
  })
  expect(operations.translate).toHaveBeenCalledWith(
    expect.objectContaining({ filePath: join(defaultLibraryPath(), 'pdf/a.pdf'), compare: true, model: 'm' }),
  )
  expect(pushes()[0]?.data).toEqual({
    fileId: 'a',
    translateId: 'ja',
    percentage: 5,
    type: 'translatePlugin',
    signalId: 's',
  })
  // A requested output folder makes the paths absolute even for a library document, and the "ja"
  // subfolder is still added.
  expect(await translateDocument({ ...request, outputPath: join(folder, 'new') })).toMatchObject({
    data: { dual: join(folder, 'new/ja/dual.pdf'), isAbsPath: true },
  })
})

test('a failure calls a document of the library by its title', async () => {
  operations.translate = () => Promise.reject(new Error('462-5606.pdf is damaged'))
  mkdirSync(join(defaultLibraryPath(), 'pdf'), { recursive: true })
  const fileData = { path: '/pdf/462-5606.pdf', workspaceId: 'w', name: 'Whales' }
  expect(await translateDocument({ fileData })).toMatchObject({ error: { message: 'Whales is damaged' } })
})

// The three ways to fail are a rejection, a returned failure and a reply without any path. The
// last has no message from the plugin, so the general text for a failed translation is shown.
test.each([
  ['throws', () => Promise.reject(new Error('No quota')), 'No quota'],
  ['returns a failure', () => ({ success: false, error: { message: 'No quota' } }), 'No quota'],
  ['returns no file', () => undefined, '翻译失败'],
])('a plugin that %s leaves no new folder, and an earlier translation as it is', async (_, fail, message) => {
  operations.translate = fail
  expect(await translateDocument({})).toMatchObject({ success: false, error: { message } })
  expect(readdirSync(folder)).toEqual(['a.pdf'])

  // Now "ja" exists before the failing call, so the cleanup must leave it alone.
  operations.translate = writeTranslation
  await translateDocument({})
  operations.translate = fail
  expect(await translateDocument({})).toMatchObject({ success: false })
  expect(existsSync(join(folder, 'ja/dual.pdf'))).toBe(true)
})

test('a translation is kept when the list of outside files cannot be written', async () => {
  const list = resolveUserDataPath('attached-files.json')
  // The list is replaced by a folder that isn't empty while the plugin works, after the document
  // has been located and before the results are remembered. If that error escaped, the handler
  // would delete the finished translation.
  operations.translate = (options: OperationOptions) => {
    rmSync(list)
    mkdirSync(join(list, 'in the way'), { recursive: true })
    return writeTranslation(options)
  }
  // Later tests remember their document in this list, so the folder in its place has to go.
  onTestFinished(() => rmSync(list, { recursive: true }))
  expect(await translateDocument({})).toMatchObject({ success: true })
  expect(existsSync(join(folder, 'ja/dual.pdf'))).toBe(true)
})

test.each([
  [{ translateId: '' }, 'is no name'],
  [{ translateId: '..' }, 'is no name'],
  [{ fileData: {} }, '缺少文件路径'],
])('the request %j fails before anything is touched', async (request, message) => {
  // These checks come before the handler's `try`, so the request rejects instead of answering with
  // a failure.
  await expect(translateDocument(request)).rejects.toThrow(message)
  expect(readdirSync(folder)).toEqual(['a.pdf'])
})

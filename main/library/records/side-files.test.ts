/*
 * Runs the requests about side files against a temporary library on the real disk and compares
 * what lies there afterwards, mostly as exact text. Two small documents are put in place before
 * each test. Tests write through `save` or `ask` and then check either with `stored`, which looks
 * at the disk directly, or with `read`, which goes through the requests again. Several tests start
 * requests without waiting in between, because the order in which they were asked for has to
 * decide the result.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { DataPart, PanelState } from '../../../bridge/records'
import { resolveUserDataPath } from '../../host'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'

const place = temporaryLibrary()
const save = (target: string, parts: DataPart | DataPart[]) => ask('file.saveFileData', target, parts)
const read = (target: string, names: string | string[]) => ask('file.readFileData', target, names)
const document = '/pdf/a/a.pdf'
const mark = {
  id: 'm',
  type: 'ink',
  color: '',
  sortIndex: '',
  tags: [],
  position: { pageIndex: 0, paths: [] },
}

// Each document gets a folder of its own, since its side files are expected there, as in
// `pdf/a/x.json`.
beforeEach(() => {
  for (const id of ['a', 'b']) {
    mkdirSync(join(place.library, 'pdf', id), { recursive: true })
    writeFileSync(join(place.library, 'pdf', id, `${id}.pdf`), 'text')
  }
})

/**
 * Gives undefined for a missing file, so that a removed file can be told from one that is there
 * but has no content.
 */
const stored = (path: string) => {
  const file = join(place.library, path)
  return existsSync(file) ? readFileSync(file, 'utf8') : undefined
}

test.each([
  ['a single part is indented', { fileName: 'x', contents: [1] }, 'x.json', '[\n  1\n]'],
  ['a list is compact', [{ fileName: 'x', contents: [1] }], 'x.json', '[1]'],
  ['a single text is quoted', { fileName: 'x', ext: 'txt', contents: 'a\n' }, 'x.txt', '"a\\n"'],
  ['a text in a list is bare', [{ fileName: 'x', ext: 'txt', contents: 'a\n' }], 'x.txt', 'a\n'],
] as [string, DataPart | DataPart[], string, string][])(
  'parts of a document: %s',
  async (_, part, file, text) => {
    await save(document, part)
    expect(stored(`pdf/a/${file}`)).toBe(text)
    // Falsy contents such as 0 or false remove the file. The part is saved again in each round, or
    // the later rounds would only remove what is already gone.
    for (const contents of [0, '', null, undefined, false]) {
      await save(document, part)
      // Takes the name from a single part or from the first of a list. The removal itself is sent
      // as a single part in all four cases.
      const { fileName, ext } = [part].flat()[0] ?? { fileName: '' }
      await save(document, { fileName, ext, contents })
      expect(stored(`pdf/a/${file}`)).toBeUndefined()
    }
  },
)

test('translations are added to those that are stored, whoever writes at the same time', async () => {
  const add = (key: string, entry: unknown) => ask('file.addTranslates', [[key, entry]], { path: document })
  // The three requests overlap, yet none may lose the pair of another. The second value for "a"
  // replaces 1 by 3 but keeps the first place, hence a before b.
  await Promise.all([add('a', 1), add('b', 2), add('a', 3)])
  expect(stored('pdf/a/translates.json')).toBe('[["a",3],["b",2]]')
  // An object in place of a list of pairs is still accepted; adding to it turns `{ old: [1] }`
  // into `["old",[1]]` and appends the new pair.
  await save(document, { fileName: 'translates', contents: { old: [1] } })
  await add('new', 2)
  expect(stored('pdf/a/translates.json')).toBe('[["old",[1]],["new",2]]')
})

// The three cases are JSON that breaks off, a list whose entry is no pair, and a value that is no
// list.
test.each(['[["a"', '[1]', '7'])('translations are not added to the damaged content %s', async (content) => {
  writeFileSync(join(place.library, 'pdf/a/translates.json'), content)
  await expect(ask('file.addTranslates', [['a', 1]], { path: document })).rejects.toThrow('damaged')
  expect(stored('pdf/a/translates.json')).toBe(content)
})

test('parts asked for at the same time end as the last request says', async () => {
  // In the order of the calls, y becomes 1 and then 2, while x becomes 1 and is then removed for
  // want of contents.
  await Promise.all([
    save(document, [
      { fileName: 'x', contents: 1 },
      { fileName: 'y', contents: 1 },
    ]),
    save(document, { fileName: 'y', contents: 2 }),
    save(document, { fileName: 'x' }),
  ])
  expect(await read(document, ['x', 'y'])).toEqual({ x: null, y: 2 })
})

test('a target names a document, a list of the library or a folder of the host', async () => {
  await save('batchTasks.json', { fileName: 'batchTasks', contents: [1] })
  expect(stored('batchTasks.json')).toBe('[\n  1\n]')
  expect(await read('', 'batchTasks')).toEqual({ batchTasks: [1] })
  mkdirSync(resolveUserDataPath('models'))
  // The target has no slash and names a folder of the host, so the file lands in `models` and not
  // in the library.
  await save('model', { fileName: 'install', contents: { a: 1 } })
  expect(existsSync(resolveUserDataPath('models/install.json'))).toBe(true)
  expect(await read('model', ['install', 'other'])).toEqual({ install: { a: 1 }, other: null })
  await save('/content.json', { fileName: 'content', contents: [1] }) // The document itself has this name.
  // A document in the root shares its folder with others, so its own name is put before that of
  // the part. The library's `content.json` is thus left alone.
  expect(stored('content.json.content.json')).toBe('[\n  1\n]')
  // A path that leads out of the library reads like a missing part and does not reject.
  expect(await read('/../../a', 'x')).toEqual({ x: null })
})

test('what belongs to a document lies beside it, in its own library', async () => {
  const other = join(place.root, 'Other.library')
  writeWorkspaces({ current: place.library, other })
  mkdirSync(join(other, 'pdf/a'), { recursive: true })
  // The same path exists in both libraries, so the id of the workspace alone decides which one is
  // used. Without an id it is the current one.
  const path = document
  await ask('file.updateAnnotations', [mark], path, 'other')
  await ask('file.updateOcrContents', [[1, 'text']], { path, workspaceId: 'other' })
  await ask('file.saveTranslateWords', [{ word: 'a' }], path)
  expect(await ask('file.getAnnotations', path, 'other')).toEqual([mark])
  expect(await ask('file.getAnnotations', path)).toEqual([])
  expect(await ask('file.readFileData', path, 'annotations', 'other')).toEqual({ annotations: [mark] })
  expect(await ask('file.getOcrContents', { path, workspaceId: 'other' })).toEqual([[1, 'text']])
  expect(await ask('file.getOcrContents', { path })).toBeNull()
  expect(await ask('file.getTranslateWords', path)).toEqual([{ word: 'a' }])
  // Annotations are not stored for a document whose folder does not exist; the folder is not
  // created on the way.
  await expect(ask('file.updateAnnotations', [], '/pdf/never/never.pdf')).rejects.toThrow('ENOENT')
})

test('a translation panel is stored while it has a glossary', async () => {
  const save = (state: Partial<PanelState>) =>
    ask('file.saveTranslatePanelState', document, undefined, state as PanelState)
  const read = () => ask('file.getTranslatePanelState', document)
  await save({ glossaryDraft: ' a = b ' })
  // The draft is trimmed, and the two fields that were left out are filled in.
  expect(await read()).toEqual({ glossaryDraft: 'a = b', enabled: true, updatedAt: expect.any(Number) })
  await save({ glossaryDraft: 'a', enabled: false, updatedAt: 5 })
  expect(await read()).toEqual({ glossaryDraft: 'a', enabled: false, updatedAt: 5 })
  // The two kinds of panel have separate files, so saving one must not show up in the other.
  expect(await ask('file.getPdfTranslatePanelState', document)).toBeNull()
  writeFileSync(join(place.library, 'pdf/a/translate-panel.json'), '{')
  expect(await read()).toBeNull()
  // A draft of spaces counts as no glossary. The file is removed even though its content is
  // damaged at this point.
  await save({ glossaryDraft: ' ' })
  expect(stored('pdf/a/translate-panel.json')).toBeUndefined()
})

test('outside files are copied beside a document', async () => {
  const source = join(place.sources, 'raw.json')
  writeFileSync(source, '[1]')
  await ask('file.copyExtFileFromPath', document, {
    sourcePath: source,
    fileName: 'transcriptInfo.raw',
    ext: 'json',
  })
  expect(stored('pdf/a/transcriptInfo.raw.json')).toBe('[1]')
  // With the last argument true, the path is the target itself: the folder `new` is created and
  // the file name is not used.
  await ask(
    'file.copyExtFileFromPath',
    join(place.root, 'new/b.json'),
    { sourcePath: source, fileName: '', ext: '' },
    true,
  )
  expect(readFileSync(join(place.root, 'new/b.json'), 'utf8')).toBe('[1]')
  for (const sourcePath of ['', `${source}x`]) {
    const copied = ask('file.copyExtFileFromPath', document, { sourcePath, fileName: 'x', ext: 'json' })
    await expect(copied).rejects.toThrow('Source file not found')
  }
  // The second source does not exist. It is skipped, and the first is still copied.
  await ask('file.copyFile', [source, `${source}x`], { path: document }, 'audios')
  expect(stored('pdf/a/audios/raw.json')).toBe('[1]')
})

test("a plugin's translation is removed, but nothing that is none", async () => {
  const remove = (path: string, id: string) => ask('file.deletePluginTranslate', { path }, id)
  mkdirSync(join(place.library, 'pdf/a/t1'))
  await remove(document, 't1')
  // Removing a translation that is already gone is no error.
  await remove(document, 't1')
  expect(existsSync(join(place.library, 'pdf/a/t1'))).toBe(false)
  await expect(remove(document, 'a.pdf')).rejects.toThrow('is no translation')
  // This document would lie in the root, where `pdf` is a real folder but belongs to the library.
  // Being a folder is therefore not enough to be removed.
  await expect(remove('/root.pdf', 'pdf')).rejects.toThrow('is no translation')
  expect(stored(document)).toBe('text')
})

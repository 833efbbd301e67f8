/*
 * Checks which files `BatchFiles` lists and selects, and which results it reports as work to be
 * repeated, along with the folder tree of the filter. A small made-up library stands behind it:
 * folders, documents, translations by file path, and a fake host that knows a few output paths.
 * `setUp` builds a new `BatchFiles` from these for each test, so no selection carries over.
 * Results in the library are found through its records and stores, those of dropped files through
 * the paths on the fake host.
 */
import { expect, test } from 'vitest'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { TranscriptStates } from '../../library'
import { BatchFiles } from './batch-files'
import type { BatchType } from './batch-kinds'
import { countedFolders, folderIdsOf } from './counted-folders'

/**
 * The name of the last folder also contains "lens", so a search for it would match, but no file is
 * in it.
 */
const folders = [
  { folderId: 'optics', pid: '', name: 'Optics' },
  { folderId: 'lenses', pid: 'optics', name: 'Lenses' },
  { folderId: 'empty', pid: '', name: 'Empty lens box' },
] as FolderRecord[]
/**
 * "letter" is counted in its folder, but never listed for a batch, because no kind of work reads
 * the class "document".
 */
const documents = [
  { fileId: 'top', name: 'top', classify: 'pdf' },
  { fileId: 'deep', name: 'deep', classify: 'pdf', folderId: 'lenses' },
  { fileId: 'letter', name: 'letter', classify: 'document', folderId: 'optics' },
] as LibraryFileRecord[]

/**
 * Results beside files dropped from /data: both kinds for a.pdf and subtitles for lecture.mp3.
 * Nothing exists for b.pdf and talk.mp3.
 */
const outsideResults = [
  '/data/sivu_pdf_parse/a/full.md',
  '/data/sivu_pdf_translate/a/de-x',
  '/data/sivu_transcript/lecture/lecture.json',
]
const { host } = fakeHost({
  'file.pathExist': (path) => outsideResults.includes(path),
  'file.readFileData': (path) => ({ transcriptInfo: path === '/corrected' ? [{ text: 'one' }] : [] }),
})
/**
 * Three cases by path: a translation with known pages, one whose record has no pages, and an empty
 * list, which must not count as a translation.
 */
const translations: Record<string, object> = {
  '/part': { 'de-x': { lang: 'de', path: {}, pageRanges: [[1, 2]] } },
  '/old': { 'de-y': { lang: 'de', path: {} } },
  '/paragraphs': { 'de-x': [] },
}
const setUp = (originFileData = documents) =>
  new BatchFiles(
    {
      dataStore: { originFileData },
      workspaceStore: { allFolderList: folders },
      translatesStore: { read: async ({ path }) => new Map(Object.entries(translations[path] ?? {})) },
    },
    new TranscriptStates(host),
    host,
  )
const dropped = (name: string) => ({ name, size: 1, path: `/data/${name}` })
const names = (files: LibraryFileRecord[]) => files.map(({ name }) => name)

test('a drop takes each usable file once, and another kind drops those that it cannot use', () => {
  const files = setUp()
  // The repeated file counts as accepted, so 3 of 3 gives true, though the list keeps one entry
  // for each path.
  expect(files.addDropped([dropped('a.PDF'), dropped('b.pdf'), dropped('a.PDF')])).toBe(true)
  expect(files.addDropped([dropped('a.PDF'), dropped('c.docx')])).toBe(false) // Only PDF files are translated by tasks.
  expect(files.addDropped([{ ...dropped('d.pdf'), path: undefined }])).toBe(false)
  expect(names(files.selected)).toEqual(['a.PDF', 'b.pdf'])
  // The dropped PDF files leave the list here, as a transcription reads only media.
  files.setType('transcript')
  expect(files.addDropped([dropped('talk.mp3')])).toBe(true)
  expect([names(files.listed), names(files.selected)]).toEqual([['talk.mp3'], ['talk.mp3']])
})

test('the folder filter reaches into subfolders, and what it hides leaves the selection for good', () => {
  const files = setUp()
  files.addDropped([dropped('a.pdf')])
  files.select(files.listed)
  // "top" lies in no folder and drops out of the selection. "deep" stays, since its folder is
  // inside "optics".
  files.setFolderIds(['optics'])
  expect(names(files.listed)).toEqual(['a.pdf', 'deep'])
  // All files are listed again, but "top" must be chosen anew.
  files.setFolderIds([])
  expect(names(files.selected)).toEqual(['a.pdf', 'deep'])
})

test('folders count the files below them, and a search keeps the way to its matches', () => {
  // "optics" counts "letter" and, through "lenses", "deep". `toMatchObject` also compares the
  // length of arrays, so this shows that the folder without files is left out.
  expect(countedFolders(folders, documents, '')).toMatchObject([{ count: 2, children: [{ count: 1 }] }])
  expect(folderIdsOf(countedFolders(folders, documents, 'LENS'))).toEqual(['optics', 'lenses'])
})

test('recordings whose subtitles a transcription would replace are known and counted', async () => {
  const recordings = ['corrected', 'new'].map((name) => ({
    ...{ fileId: name, name, path: `/${name}` },
    classify: 'media' as const,
  }))
  const files = setUp(recordings)
  files.setType('transcript')
  files.addDropped([dropped('talk.mp3')])
  files.select(files.listed)
  // Only "corrected" has subtitle lines. "new" has an empty list, and there is no output beside
  // talk.mp3.
  expect(await files.findRepeated({})).toEqual({ count: 1, losesParts: false })
  expect(names(files.listed.filter((file) => files.hasResult(file)))).toEqual(['corrected'])
})

test('results that a task would overwrite are counted, also those beside dropped files', async () => {
  const converted = { fileId: 'old', name: 'old', classify: 'pdf', parseData: { contentPath: '/list.json' } }
  const files = setUp([...documents, converted as LibraryFileRecord])
  // Every kind gets the same four files. `addDropped` takes those that it can read, and its result
  // is ignored here.
  const countIn = async (type: BatchType, config = {}) => {
    files.setType(type)
    files.addDropped(['a.pdf', 'b.pdf', 'lecture.mp3', 'talk.mp3'].map(dropped))
    files.select(files.listed)
    return (await files.findRepeated(config)).count
  }
  // One is full.md beside a.pdf, the other the library file whose record has parse data.
  expect(await countIn('toMd')).toBe(2)
  expect(await countIn('translate', { targetLang: 'de', translateId: 'de-x' })).toBe(1)
  expect(await countIn('translate', { targetLang: 'fr', translateId: 'fr-x' })).toBe(0)
  // With a page range, `resultName` gives no name, so the folder beside a.pdf isn't looked for:
  // chosen pages are added to it.
  expect(await countIn('translate', { targetLang: 'de', translateId: 'de-x', pageRange: '2' })).toBe(0)
  expect(await countIn('transcript')).toBe(1)
})

// Without a page range, the language decides: "part" counts for de-y although its translation is
// de-x. Pages 2-3 overlap its recorded pages 1 to 2, while 3--1 does not, which leaves only "old".
test.each([
  ['', 'de-y', 2, false],
  ['2-3', 'de-x', 2, false],
  ['3--1', 'de-x', 1, false], // An older record doesn't tell which pages are translated.
  ['3--1', 'de-y', 1, true], // Its other pages can't be kept.
  ['', 'fr-x', 0, false],
])(
  'translating the pages "%s" as %s would repeat %i translations',
  async (pageRange, translateId, count, losesParts) => {
    const papers = ['part', 'old', 'paragraphs'].map((name) => ({
      ...{ fileId: name, name, path: `/${name}`, pagesCount: 9 },
      classify: 'pdf' as const,
    }))
    const files = setUp(papers)
    files.select(files.listed)
    const config = { targetLang: translateId.slice(0, 2), translateId, pageRange }
    expect(await files.findRepeated(config)).toEqual({ count, losesParts })
    // Without a config the language plays no part, so both files are marked even in the row for
    // French.
    expect(names(files.listed.filter((file) => files.hasResult(file)))).toEqual(['part', 'old'])
  },
)

/*
 * Imports files and folders through the request handlers into a temporary library, and checks the
 * reply, the files on disk and the progress pushed to the window. `source` writes an original,
 * `saveFile` imports it under an id, and `storedMetadata` reads the record kept beside the stored
 * document, so reply and disk can be compared. The window is a stub that records its messages. The
 * PDF engine is spied on where a test has to hold it back or watch it stop.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, type Mock, test, vi } from 'vitest'
import { storeSetting } from '../../host'
import type { AppWindow } from '../../platform'
import { PdfEngine } from '../documents/pdf-engine'
import { readEntry, withPackage } from '../documents/zip-package'
import {
  bookFiles,
  makeSound,
  makeVideo,
  makeZip,
  serve,
  temporaryLibrary,
  writeWorkspaces,
} from '../testing/fixtures'
import { ENDLESS_TABLE_PDF, makePdf, pagesPdf, repeatedPagesPdf } from '../testing/pdf-fixture'
import { importRequests } from './import'

const place = temporaryLibrary()
/**
 * The cast hides that the stub has nothing but `push`, so a handler that used more of the window
 * would fail here.
 */
const window = { push: vi.fn() } as unknown as AppWindow & { push: Mock }
const { 'file.saveFile': saveFile, 'file.cancelImport': cancelImport } = importRequests({ window })

/**
 * Makes the folders in the name too, as in "My book/...", and overwrites an earlier source of the
 * same name.
 */
function source(name: string, content: string | Uint8Array = 'text') {
  const path = join(place.sources, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}

const storedMetadata = (folder: string) =>
  JSON.parse(readFileSync(join(place.library, folder, 'metadata.json'), 'utf8'))

test('a document gets a folder of its own with its record', async () => {
  const path = source('Report.TXT')
  const { metadata } = await saveFile(path, 'a')
  // The extension comes out in lower case in the record and the file name, and a text file goes to
  // the folder of its class, md. `ino` and `mtime` are those of the original, not of the copy.
  expect(metadata).toMatchObject({
    fileId: 'a',
    name: 'Report',
    path: '/md/a/a.txt',
    size: 4,
    ext: '.txt',
    classify: 'md',
    stat: { ino: statSync(path).ino, mtime: statSync(path).mtime, birthtimeMs: expect.any(Number) },
  })
  // Dates become strings in JSON, so the reply has to pass through JSON as well before the two can
  // be equal.
  expect(storedMetadata('md/a')).toEqual(JSON.parse(JSON.stringify(metadata)))
  expect(readFileSync(join(place.library, 'md/a/a.txt'), 'utf8')).toBe('text')
})

test('imports at the same time never share a folder', async () => {
  const paths = ['1', '2', '3'].map((name) => source(`${name}.md`, name))
  // All three ask for the id "a". The whole path serves as the file name, so each record tells
  // which source it came from.
  const replies = await Promise.all(paths.map((path) => saveFile(path, 'a', { fileName: path })))
  const records = replies.map(({ metadata }) => metadata)
  // A taken id gets "-1" appended until it is free, so the third becomes "a-1-1". The ids are
  // sorted because the order in which the imports claim them doesn't matter here.
  expect(records.map((record) => record?.fileId).sort()).toEqual(['a', 'a-1', 'a-1-1'])
  for (const record of records) {
    expect(readFileSync(join(place.library, record?.path ?? ''))).toEqual(readFileSync(record?.name ?? ''))
  }
})

test('eight documents come in at a time, the others wait', async () => {
  let finishReading = () => {}
  // Each mocked read waits for this promise, so the imports that have begun stay unfinished until
  // the test releases them.
  const held = new Promise<void>((resolve) => {
    finishReading = resolve
  })
  const read = vi.spyOn(PdfEngine.prototype, 'read').mockImplementation(async () => {
    await held
    return { pagesCount: 1, info: {}, metadata: null, pages: [] }
  })
  const ids = Array.from({ length: 12 }, (_, index) => `${index}`)
  const importing = Promise.all(ids.map((id) => saveFile(source(`${id}.pdf`), id)))
  // A count above eight ends this wait as well, and the exact check after the pause then fails on
  // it.
  await vi.waitFor(() => expect(read.mock.calls.length).toBeGreaterThanOrEqual(8))
  await pause(50) // Without a limit, a ninth would start now.
  expect(read).toHaveBeenCalledTimes(8)
  finishReading()
  await importing
  expect(read).toHaveBeenCalledTimes(ids.length)
  // Puts the real engine back, which the later PDF tests rely on.
  read.mockRestore()
})

test.each(['', '..', '../../a', 'a/b', 'a\0b'])('the id %j fails and changes nothing', async (id) => {
  const path = source('a.md')
  await expect(saveFile(path, id)).rejects.toThrow('no place for a document')
  // Not even the folder of the type may be left behind.
  expect(readdirSync(place.library)).toEqual([])
})

test('without a source, or a library, nothing is made', async () => {
  // A missing source is answered with a null record, whereas a missing library is an error and
  // isn't created on the way.
  expect(await saveFile(join(place.sources, 'none.md'), 'a')).toEqual({ metadata: null })
  expect(readdirSync(place.library)).toEqual([])
  rmSync(place.library, { recursive: true })
  await expect(saveFile(source('a.md'), 'a')).rejects.toThrow('ENOENT')
  expect(existsSync(place.library)).toBe(false)
})

test('a read-only original becomes a document that can be changed', async () => {
  const path = source('a.md')
  chmodSync(path, 0o444)
  await saveFile(path, 'a')
  // 0o200 is the owner's permission to write, which the mode 0o444 of the original lacks.
  expect(statSync(join(place.library, 'md/a/a.md')).mode & 0o200).toBeTruthy()
})

test('a PDF comes with what it says about itself, and is taken also when it says nothing', async () => {
  const path = join(place.sources, 'a.pdf')
  makePdf(path, { pages: ['', ''], info: '/Title (A title)' })
  const { metadata } = await saveFile(path, 'a')
  expect(metadata).toMatchObject({ name: 'a', pagesCount: 2, title: 'A title' })
  // The number of pages is part of the reply but isn't written to metadata.json.
  expect(storedMetadata('pdf/a').pagesCount).toBeUndefined()
  expect((await saveFile(source('b.pdf', 'no PDF'), 'b')).metadata?.fileId).toBe('b')
})

test('a DOCX document comes with as much of itself as its cover needs, a damaged one with nothing', async () => {
  const path = source('a.docx', 'no zip')
  expect(await saveFile(path, 'a')).toMatchObject({
    metadata: { classify: 'document' },
    fileBuffer: undefined,
  })

  // 600,000 paragraphs of 26 characters make more than 15 million characters, while the excerpt
  // has to stay below 600,000. The same text also lies in the package under a picture's name.
  const long = `<w:body>${'<w:p><w:t>Text</w:t></w:p>'.repeat(600_000)}</w:body>`
  await makeZip(path, {
    'word/document.xml': long,
    'word/media/disguised.png': long,
    'word/media/a.png': 'picture',
  })
  const { fileBuffer = '' } = await saveFile(path, 'b')
  expect(fileBuffer.length).toBeLessThan(600_000)
  await withPackage(source('excerpt.docx', fileBuffer), async (excerpt) => {
    const text = String(await readEntry(excerpt, 'word/document.xml'))
    // With the whole paragraphs taken out, only the tags of the body remain. So the excerpt was
    // cut between two paragraphs and its body closed again.
    expect(text.replaceAll('<w:p><w:t>Text</w:t></w:p>', '')).toBe('<w:body></w:body>')
    expect(String(await readEntry(excerpt, 'word/media/a.png'))).toBe('picture')
  })
})

/**
 * The tag is left open, so that a case can add attributes before closing it.
 */
const image = '<opf:item id="i" href="images/i.png" media-type="image/png"'

// The chapter lies in a folder of its own, so "../images/i.png" is the right address, and
// "images/i.png" misses the picture but must still lead to it. "100%.png" isn't valid
// percent-encoding, on which `decodeURIComponent` throws, so that name has to work as it stands.
test.each([
  ['named in the book', { items: `${image} properties="cover-image"/>` }],
  ['in the first chapter', { chapter: '<p/><img alt="" src="../images/i.png"/>' }],
  ['under a wrong address', { chapter: '<img src="images/i.png"/>' }],
  [
    'with a bare "%" in its name',
    { chapter: '<img src="../100%.png"/>', pictures: { '100%.png': 'picture' } },
  ],
])('the cover of a book is the picture %s', async (_, book) => {
  const path = join(place.sources, 'a.epub')
  // The row is spread last, so its own pictures replace the default one.
  await makeZip(path, bookFiles({ pictures: { 'images/i.png': 'picture' }, ...book }))
  expect(await saveFile(path, 'a')).toMatchObject({
    metadata: { fileId: 'a' },
    coverUrl: '/epub/a/cover.png',
  })
  expect(readFileSync(join(place.library, 'epub/a/cover.png'), 'utf8')).toBe('picture')
  expect(existsSync(join(place.library, 'epub/a/parse'))).toBe(false)
})

// The two repeated texts are long enough for slow backtracking or deep recursion to show as a
// timeout or an error.
test.each([
  ['that is none', undefined],
  ['whose first picture is missing', { chapter: '<img src="two.png"/>' }],
  ['whose chapter never closes a tag', { chapter: '<img '.repeat(200_000) }],
  ['whose list of contents is nested without end', { metadata: '<a>'.repeat(300_000) }],
])('a book %s is imported without a cover', async (_, book) => {
  const path = source('a.epub', 'no zip')
  // The package replaces the plain text at the same path. Its only picture isn't named by any row,
  // so it must not be taken as the cover.
  if (book) await makeZip(path, bookFiles({ ...book, pictures: { 'text/one.png': 'picture' } }))
  const { metadata, coverUrl } = await saveFile(path, 'a')
  expect(metadata?.fileId).toBe('a')
  expect(coverUrl).toBeUndefined()
})

test('an unpacked book is packed, whatever its folder is called; another folder is refused', async () => {
  for (const [name, content] of Object.entries(bookFiles())) source(`My book/${name}`, content)
  const { metadata } = await saveFile(join(place.sources, 'My book'), 'a')
  expect(metadata).toMatchObject({ name: 'My book', path: '/epub/a/a.epub', ext: '.epub' })
  // The size in the record is that of the packed file, not of the source folder.
  expect(metadata?.size).toBe(statSync(join(place.library, 'epub/a/a.epub')).size)

  await expect(saveFile(place.root, 'b')).rejects.toThrow('Invalid EPUB directory structure')
  // The refused folder leaves nothing under its id "b".
  expect(readdirSync(join(place.library, 'epub'))).toEqual(['a'])
})

test('media come with their facts, and a film always with a cover', async () => {
  const [film, sound] = [join(place.sources, 'film.mp4'), join(place.sources, 'sound.mp3')]
  makeVideo(film, 1.5)
  makeSound(sound, 1)
  const address = await serve((_, response) => response.writeHead(404).end())
  // The address answers with 404, so the cover in the reply has to come from a frame of the film
  // itself.
  const importedFilm = await saveFile(film, 'film', { coverUrl: address })
  expect(importedFilm).toMatchObject({
    metadata: { videoInfo: { duration: 1.6 } },
    coverUrl: '/media/film/cover.png',
  })
  // Unlike the page count of a PDF, the facts of a film are stored too. Those of a sound, checked
  // below, are only in the reply.
  expect(storedMetadata('media/film').videoInfo).toEqual(importedFilm.metadata?.videoInfo)

  const importedSound = await saveFile(sound, 'sound')
  expect(importedSound.metadata?.videoInfo?.format).toBe('mp3')
  expect(importedSound.coverUrl).toBeUndefined()
  expect(storedMetadata('media/sound').videoInfo).toBeUndefined()

  const cover = source('my cover.jpg', 'picture')
  // The cover of a medium has the fixed name cover.png, so a .jpg is copied to that name as well.
  expect((await saveFile(sound, 'covered', { coverUrl: cover })).coverUrl).toBe('/media/covered/cover.png')

  const broken = await saveFile(source('broken.mp4'), 'broken')
  expect(broken.metadata).toMatchObject({ fileId: 'broken', path: '/media/broken/broken.mp4' })
})

test('a plain copy goes to the backup folder; what is wrong with that never fails the import', async () => {
  writeWorkspaces({ Mine: place.library })
  const backup = { enabled: true, backupType: 'files' as const, targetPath: join(place.root, 'backup') }
  mkdirSync(backup.targetPath)
  await storeSetting('backup', backup)
  // `worspaceName` chooses the folder of the copy, here Other_files. Without it the library's own
  // name is used, which gives Mine_files.
  await saveFile(source('a.md', 'first'), 'a', { worspaceName: 'Other' })
  // The name a.md is already taken in the backup, so this copy gets its id added and becomes
  // a-b.md. The first copy keeps its content.
  await saveFile(source('a.md', 'second'), 'b', { worspaceName: 'Other' })
  await saveFile(source('b.md'), 'c')
  expect(readdirSync(backup.targetPath, { recursive: true }).sort()).toEqual([
    ...['Mine_files', 'Mine_files/b.md', 'Other_files', 'Other_files/a-b.md', 'Other_files/a.md'],
  ])
  expect(readFileSync(join(backup.targetPath, 'Other_files/a.md'), 'utf8')).toBe('first')
  expect((await saveFile(source('c.md'), 'd', { worspaceName: '../../x' })).metadata?.fileId).toBe('d')
  await storeSetting('backup', undefined)
})

test('cancelling stops the PDF engine, and nothing stays', async () => {
  // The spy passes the call on, so the real engine is at work on the endless table when the cancel
  // comes.
  const ask = vi.spyOn(PdfEngine.prototype, 'read')
  const importing = saveFile(source('endless.pdf', ENDLESS_TABLE_PDF), 'endless')
  // Polling each millisecond lets the cancel follow closely on the start of the read. An earlier
  // cancel wouldn't reach the engine at all.
  await vi.waitFor(() => expect(ask).toHaveBeenCalled(), { interval: 1 })
  cancelImport(['endless'])
  await expect(importing).rejects.toThrow('abort')
  // The engine's own promise is checked as well, since an import that merely stopped waiting would
  // also reject while the engine ran on.
  await expect(ask.mock.results[0]?.value).rejects.toThrow('abort')
  // The folder of the type stays, but the document's folder in it is gone.
  expect(readdirSync(join(place.library, 'pdf'))).toEqual([])
})

test.each([
  ['an endless table of objects', ENDLESS_TABLE_PDF],
  ['a billion pages', repeatedPagesPdf(30)],
  ['pages that contain themselves', pagesPdf(['/Type /Pages /Count 1 /Kids [2 0 R]'])],
])('a PDF with %s is kept like any damaged one', async (_, pdf) => {
  const { metadata } = await saveFile(source('a.pdf', pdf), 'a')
  expect(metadata?.fileId).toBe('a')
  // No count at all passes as well as 0 or 1, but a number taken over from an inflated page tree
  // doesn't.
  expect(metadata?.pagesCount ?? 0).toBeLessThan(2)
})

test('an endless title stays out of the list', async () => {
  const path = join(place.sources, 'a.pdf')
  makePdf(path, { pages: [''], info: `/Title (${'x'.repeat(50_000)})` })
  // The title alone has 50,000 characters, so a reply below 10,000 can't contain the whole of it.
  expect(JSON.stringify(await saveFile(path, 'a')).length).toBeLessThan(10_000)
})

test('a large file tells its progress, and leaves nothing behind when it is cancelled', async () => {
  const path = source('large.bin', new Uint8Array(40 * 1024 * 1024))
  expect((await saveFile(path, 'kept')).metadata?.size).toBe(40 * 1024 * 1024)
  // The last message pushed has to be the 100 percent of this import.
  const [stream, message] = window.push.mock.lastCall ?? []
  expect([stream, message]).toEqual([
    'renderer-message',
    { type: 'file-import-progress', data: { fileId: 'kept', progress: 100 } },
  ])

  // The cancel is sent from within a progress message, so it surely arrives while the import is
  // under way. It happens for one message only, after which the stub just records again.
  window.push.mockImplementationOnce(() => cancelImport(['cancelled']))
  await expect(saveFile(path, 'cancelled')).rejects.toThrow('abort')
  // A .bin file goes to the folder "unknown", where only the completed import may be left.
  expect(readdirSync(join(place.library, 'unknown'))).toEqual(['kept'])
})

/*
 * Runs the EPUB functions on zip files and folders that the tests write to a temporary library.
 * Books come from `bookFiles` and are packed with `makeZip`, except where `zipEpubFolder` itself
 * is tested. What is read back is compared with what went in, and for refused input the folders
 * are listed to show that nothing was left behind. Those exact listings need a sources folder that
 * starts empty.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { bookFiles, LINK_MODE, makeZip, renameZipEntries, temporaryLibrary } from '../testing/fixtures'
import { readChapters, readEpubCover, unpackEpub, zipEpubFolder } from './epub-package'

const place = temporaryLibrary()

/**
 * The declared type is PNG even for "cover.jpg", and the reader returns the declared type, so one
 * expected type fits all cases.
 */
const picture = (id: string, href: string, more = '') =>
  `<opf:item id="${id}" href="${href}" media-type="image/png" ${more}/>`
/**
 * Each picture's content is a word of its own, which tells the file that was read.
 */
const pictures = { 'a b.png': 'named', 'images/cover.png': 'png', 'images/cover.jpg': 'jpg' }

// "a%20b.png" must be decoded to find "a b.png". By file name, "cover.jpg" wins although
// "cover.png" is listed first. The missing picture is still chosen by its name, so the null comes
// from the failed read.
test.each([
  ['a property of the picture', { items: picture('c', 'a%20b.png', 'properties="cover-image"') }, 'named'],
  [
    'the id that older books give',
    { items: picture('c', 'a%20b.png'), metadata: '<opf:meta name="cover" content="c"/>' },
    'named',
  ],
  ['the file name', { items: picture('c', 'images/cover.png') + picture('d', 'images/cover.jpg') }, 'jpg'],
  ['nothing', { items: picture('c', 'a%20b.png') }, undefined],
  ['a picture that is missing', { items: picture('c', 'cover.jpg') }, undefined],
])('a cover told by %s', async (_, book, cover) => {
  const path = join(place.sources, 'book.epub')
  await makeZip(path, bookFiles({ ...book, pictures }))
  const found = await readEpubCover(path)
  expect(found && { ...found, bytes: String(found.bytes) }).toEqual(
    cover ? { type: 'image/png', bytes: cover } : null,
  )
})

test('a folder becomes a book whose type stands at the start, without what its links lead to', async () => {
  const [folder, book] = [join(place.sources, 'folder'), join(place.sources, 'book.epub')]
  for (const [name, content] of Object.entries(bookFiles({ chapter: 'Hello' }))) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), content)
  }
  writeFileSync(join(place.sources, 'secret'), 'secret')
  symlinkSync('../secret', join(folder, 'file-link'))
  // This link leads to the folder's own parent, so following it would come back to the same folder
  // again.
  symlinkSync('..', join(folder, 'folder-link'))
  await zipEpubFolder(folder, book)
  // A zip entry starts with a header of 30 bytes, then 8 for the name "mimetype" and 20 for the
  // uncompressed type, which ends at 58.
  expect(readFileSync(book).subarray(30, 58).toString()).toBe('mimetypeapplication/epub+zip')
  expect(await readChapters(book, String)).toEqual([expect.stringContaining('Hello')])

  const unpacked = join(place.sources, 'unpacked')
  await unpackEpub(book, unpacked)
  const names = (path: string) => readdirSync(path, { recursive: true }).sort()
  expect(names(unpacked)).toEqual(names(folder).filter((name) => !String(name).includes('link')))
})

test('a book is read and unpacked although its files lie in a folder of their own', async () => {
  const book = join(place.sources, 'book.epub')
  const files = Object.entries(bookFiles({ chapter: 'Hello' }))
  const inFolder = files.map(([name, content]) => [`My book/${name}`, content])
  // The extra entry lies outside "My book", so the book's folder must be found although not all
  // names begin with it.
  await makeZip(book, { ...Object.fromEntries(inFolder), '__MACOSX/My book/._mimetype': 'x' })
  expect(await readChapters(book, String)).toEqual([expect.stringContaining('Hello')])
  const unpacked = join(place.sources, 'unpacked')
  await unpackEpub(book, unpacked)
  expect(readdirSync(unpacked)).toContain('mimetype')
})

test('a folder that is no book is not packed', async () => {
  const book = join(place.sources, 'book.epub')
  await expect(zipEpubFolder(place.library, book)).rejects.toThrow('Invalid EPUB directory structure')
  expect(readdirSync(place.sources)).toEqual([])
})

// The new names have twelve characters like the old one, so the lengths recorded in the zip still
// hold. In the last case, "link/a.txt" would be written through the link into the parent of the
// target folder.
test.each([
  ['climbs out', { 'abcdefgh.txt': 'x' }, { 'abcdefgh.txt': '../../ab.txt' }],
  ['begins at the root', { 'abcdefgh.txt': 'x' }, { 'abcdefgh.txt': '/bcdefgh.txt' }],
  ['climbs out with backslashes', { 'abcdefgh.txt': 'x' }, { 'abcdefgh.txt': '..\\..\\ab.txt' }],
  ['is a link', { link: { content: '..', mode: LINK_MODE }, 'link/a.txt': 'x' }, {}],
])('a book with an entry that %s is refused', async (_, entries, names) => {
  const book = join(place.sources, 'book.epub')
  await makeZip(book, entries)
  renameZipEntries(book, names)
  // From two folders down, "../../ab.txt" would land in the sources folder, where the listing
  // below finds it. The pattern also accepts the wording of yauzl, which can refuse such names
  // itself.
  await expect(unpackEpub(book, join(place.sources, 'deep', 'parse'))).rejects.toThrow(
    /unsafe|invalid relative|absolute/,
  )
  expect(readdirSync(place.root, { recursive: true }).filter((name) => /\.txt$/.test(String(name)))).toEqual(
    [],
  )
})

test('a small book that unpacks to an absurd size is not unpacked', async () => {
  const book = join(place.sources, 'book.epub')
  await makeZip(book, { ...bookFiles(), zeros: new Uint8Array(20 * 1024 * 1024) })
  // The sizes are added up before the first folder is made, so not even "parse" may exist
  // afterwards.
  await expect(unpackEpub(book, join(place.sources, 'parse'))).rejects.toThrow('absurd size')
  expect(readdirSync(place.sources)).toEqual(['book.epub'])
})

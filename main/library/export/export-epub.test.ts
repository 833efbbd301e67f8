/*
 * Stores a small book in a temporary library, then parses or exports it through the request
 * handlers. The variable `chosen` is the answer of the save dialog, so a test sets it before it
 * exports. Besides the replies, the tests check what stays on disk: the folder "parse" after
 * reading, and no work folder after an export.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../../bridge/records'
import { samplePath } from '../../../tests/samples'
import type { GroupContext } from '../../host'
import { parseEpub } from '../documents/epub-parse'
import { readEntry, withPackage } from '../documents/zip-package'
import { bookFiles, makeZip, temporaryLibrary } from '../testing/fixtures'
import { epubRequests } from './export-epub'

const place = temporaryLibrary()
const FILE = { path: '/epub/book/book.epub', name: 'book' } as LibraryFileRecord

/**
 * The dialog reads this at the time of the call, and undefined stands for a dismissed dialog.
 */
let chosen: string | undefined
const { 'file.epubParse': epubParse, 'file.exportEpub': exportEpub } = epubRequests({
  platform: { dialogs: { save: async () => chosen } },
} as unknown as GroupContext)

/**
 * Puts the book into a folder of its own, epub/book, which decides whether it may be unpacked
 * beside itself. The inner entry of the contents writes its path as "on%65.xhtml", which is
 * "one.xhtml" once decoded.
 */
async function storeBook() {
  const folder = join(place.library, 'epub/book')
  mkdirSync(folder, { recursive: true })
  await makeZip(join(folder, 'book.epub'), {
    ...bookFiles({
      metadata: '<dc:title>Fog &amp; Light</dc:title>',
      items: '<item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>',
    }),
    'OEBPS/toc.ncx': `<ncx><navMap><navPoint id="a"><navLabel><text>One</text></navLabel><content src="text/one.xhtml"/>
      <navPoint id="b"><navLabel><text>Inner</text></navLabel><content src="text/on%65.xhtml#x"/></navPoint>
    </navPoint></navMap></ncx>`,
  })
  return folder
}

test('a book is unpacked anew and read with paths from the root of its zip', async () => {
  const folder = await storeBook()
  // A leftover from an earlier unpacking, which must be gone after the next one.
  mkdirSync(join(folder, 'parse/stale'), { recursive: true })
  const href = 'OEBPS/text/one.xhtml'
  // Paths in the NCX are relative to its folder, so "text/one.xhtml" becomes
  // "OEBPS/text/one.xhtml". The level counts the nesting from 0.
  expect(await epubParse?.(FILE.path)).toEqual({
    chapters: [{ id: 'one', title: 'One', href, content: '<html><body></body></html>', order: 0 }],
    toc: [
      { id: 'a', title: 'One', href, level: 0 },
      { id: 'b', title: 'Inner', href: `${href}#x`, level: 1 },
    ],
    metadata: { title: 'Fog & Light', creator: '', language: '', publisher: '' },
    spine: [{ id: 'one', href }],
  })
  expect(readdirSync(join(folder, 'parse')).sort()).toEqual(['META-INF', 'OEBPS', 'mimetype'])
})

test("in the library's root the user's own folder stays as it is", async () => {
  const folder = await storeBook()
  // Without a folder of its own, the book is parsed but not unpacked, because "parse" would then
  // be deleted and replaced in the root, along with the user's files.
  renameSync(join(folder, 'book.epub'), join(place.library, 'book.epub'))
  mkdirSync(join(place.library, 'parse/mine'), { recursive: true })
  expect((await epubParse?.('/book.epub'))?.chapters).toHaveLength(1)
  expect(readdirSync(join(place.library, 'parse'))).toEqual(['mine'])
})

test('real books give their whole contents, and no chapter for an item without a file', async () => {
  const policy = await parseEpub(samplePath('debian-policy', 'policy.epub'))
  expect(policy.toc).toHaveLength(326) // These are the entries of the navigation document; the book's NCX has more.
  const manual = await parseEpub(samplePath('live-manual-epub', 'live-manual.en.epub'))
  // These 143 items stay in the spine although they have no chapter, so the two lists can't be
  // matched by index.
  expect(manual.spine.length - manual.chapters.length).toBe(143)
})

test('a copy has its type first and the changed chapter in place of the old one', async () => {
  const folder = await storeBook()
  chosen = join(place.sources, 'copy.epub')
  expect(await exportEpub?.(FILE, [{ href: 'OEBPS/text/one.xhtml', xml: 'new' }])).toEqual({ success: true })
  // The fixed header of a zip entry takes 30 bytes. The name follows with 8 and the content with
  // 20, which ends at 58. This holds only if the entry is first, uncompressed and without an extra
  // field.
  expect(readFileSync(chosen, 'latin1').slice(30, 58)).toBe('mimetypeapplication/epub+zip')
  await withPackage(chosen, async (copy) => {
    // The changed chapter replaces its entry instead of adding a sixth, and "mimetype" isn't
    // doubled although the export lists it twice.
    expect(copy.entries.size).toBe(5)
    expect(String(await readEntry(copy, 'OEBPS/text/one.xhtml'))).toBe('new')
  })
  expect(readdirSync(folder)).toEqual(['book.epub'])
})

// From the work folder in epub/book, three steps up lead to the library's root, so the first path
// would reach a file there. The second target lies in a folder that doesn't exist.
test.each([
  ['a chapter outside the book', '../../../file.json', 'copy.epub', /outside the book/],
  ['a target that cannot be written', 'OEBPS/text/one.xhtml', 'missing/copy.epub', /ENOENT/],
  ['a dismissed dialog', 'OEBPS/text/one.xhtml', undefined, /^cancel$/],
])('%s leaves the older file and no work folder', async (_, href, target, message) => {
  const folder = await storeBook()
  writeFileSync(join(place.sources, 'copy.epub'), 'older')
  // The `&&` passes undefined on, which the dialog returns as a dismissal.
  chosen = target && join(place.sources, target)
  expect(await exportEpub?.(FILE, [{ href, xml: 'new' }])).toEqual({
    success: false,
    message: expect.stringMatching(message),
  })
  expect(readFileSync(join(place.sources, 'copy.epub'), 'utf8')).toBe('older')
  expect(readdirSync(folder)).toEqual(['book.epub'])
})

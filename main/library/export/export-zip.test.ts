/*
 * Exports notes, bundles and whole folders as archives, then opens the saved files to compare
 * names, order and content. The fake dialog is shared: a test sets `chosen` before a request and
 * reads `shown` after it. The failing cases also look at the disk, since an export that fails must
 * leave neither a new archive nor a damaged older one.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readEntry, withPackage } from '../documents/zip-package'
import { temporaryLibrary } from '../testing/fixtures'
import { FakeSaveDialog } from '../testing/save-dialog'
import { exportZipRequests } from './export-zip'

const place = temporaryLibrary()

const dialog = new FakeSaveDialog()
const {
  'file.exportNoteWithImages': exportNote,
  'file.exportMarkdownBundle': exportBundle,
  'file.exportWorkspaceFolderZip': exportFolder,
} = exportZipRequests(dialog.context)

test('a note leaves with its pictures, and with nothing else', async () => {
  const pictures = join(place.library, 'note', 'n1')
  mkdirSync(pictures, { recursive: true })
  // Both pictures are on disk, but the list below names only "a.png".
  for (const name of ['a.png', 'removed.png']) writeFileSync(join(pictures, name), name)
  writeFileSync(join(place.library, 'noteData.json'), '[]')
  dialog.chosen = join(place.sources, 'note.zip')
  // The paths that lead upwards must not bring in "noteData.json", which exists two folders above
  // the pictures. A missing picture is no error, and a repeated one is packed once.
  const images = ['a.png', 'missing.png', '../../noteData.json', '..', 'a.png']
  expect(await exportNote?.('# A/B', 'n1', 'A/B', images)).toEqual({ success: true, filePath: dialog.chosen })
  expect(dialog.shown?.defaultPath).toBe('A-B.zip')
  await withPackage(dialog.chosen, async (contents) => {
    expect([...contents.entries.keys()]).toEqual(['A-B.md', 'images/a.png'])
    expect(String(await readEntry(contents, 'A-B.md'))).toBe('# A/B')
  })

  dialog.chosen = undefined
  expect(await exportNote?.('', 'n1', 'A', [])).toMatchObject({ success: false, canceled: true })
  // The folder of the target doesn't exist, so the failure comes from writing and not from the
  // contents.
  dialog.chosen = join(place.sources, 'no/such/folder.zip')
  expect(await exportNote?.('', 'n1', 'A', [])).toMatchObject({
    message: expect.stringMatching(/^Failed to create zip file: /),
  })
  expect(await exportNote?.('', '../n1', 'A', [])).toMatchObject({ success: false })
})

test('pictures that a link brings in from outside the library stay there', async () => {
  writeFileSync(join(place.sources, 'a.png'), 'private')
  mkdirSync(join(place.library, 'note'))
  // The folder of the note is itself a link, so "a.png" looks like an ordinary file inside it.
  // Checking the picture alone wouldn't reveal that it lies outside the library.
  symlinkSync(place.sources, join(place.library, 'note/n1'))
  // The target lies outside the linked folder, so the archive can't mix with the pictures there.
  dialog.chosen = join(place.root, 'note.zip')
  expect(await exportNote?.('', 'n1', 'A', ['a.png'])).toMatchObject({ success: false })
  expect(existsSync(dialog.chosen)).toBe(false)
})

// With names given, just the existing ones are packed. With an empty list, the whole folder is.
test.each([
  [
    ['a.png', 'missing.png'],
    ['paper.markdown', 'images/a.png'],
  ],
  [[], ['paper.markdown', 'images/a.png', 'images/b.png']],
])('a bundle that uses the pictures %j', async (usedImages, expected) => {
  const pictures = join(place.library, 'pdf/paper/images')
  mkdirSync(pictures, { recursive: true })
  for (const name of ['a.png', 'b.png']) writeFileSync(join(pictures, name), name)
  dialog.chosen = join(place.sources, 'paper.zip')
  const bundle = { markdown: '# A', fileName: 'paper', documentExtension: '.markdown', usedImages }
  await exportBundle?.({ ...bundle, imageDirectory: '/pdf/paper/images' })
  await withPackage(dialog.chosen, async ({ entries }) => expect([...entries.keys()]).toEqual(expected))
})

test('the archive of a folder says which files it lacks', async () => {
  mkdirSync(join(place.library, 'note/f1'), { recursive: true })
  for (const name of ['note/f1/a.png', 'note/f1/removed.png', 'paper.pdf'])
    writeFileSync(join(place.library, name), name)
  dialog.chosen = join(place.sources, 'folder.zip')
  // The target folder of the pictures counts from the folder of the text: "/pics" beside "a/b.md"
  // gives "a/pics/a.png".
  const pictures = { imageDirectory: 'note/f1', usedImages: ['a.png'], imageTargetDir: '/pics' }
  // The empty name makes the dialog suggest "folder.zip". The first entry has no name after its
  // slash, so it is left out and not reported as missing. The others lose a leading slash, as
  // "/a/b.md" does.
  const reply = await exportFolder?.({
    zipName: '',
    entries: [
      { type: 'markdown', zipPath: '/' },
      { type: 'markdown', zipPath: '/a/b.md', markdown: '# B', ...pictures },
      { type: 'file', zipPath: 'a/gone.pdf', sourcePath: '/gone.pdf' },
      { type: 'file', zipPath: 'a/paper.pdf', sourcePath: '/paper.pdf' },
    ],
  })
  // A source that doesn't exist doesn't fail the export. It is listed by its path in the archive,
  // so the caller can tell the user.
  expect(reply).toEqual({ success: true, filePath: dialog.chosen, missing: ['a/gone.pdf'] })
  expect(dialog.shown?.defaultPath).toBe('folder.zip')
  await withPackage(dialog.chosen, async (contents) => {
    // The pictures follow directly after the text that uses them, before the next entry.
    expect([...contents.entries.keys()]).toEqual(['a/b.md', 'a/pics/a.png', 'a/paper.pdf'])
    expect(String(await readEntry(contents, 'a/paper.pdf'))).toBe('paper.pdf')
  })
})

// The first path starts inside the archive, but resolves to "../b.pdf". The second source exists,
// so it isn't merely missing, but it is a folder and has no bytes to read.
test.each([
  ['a path that leaves the archive', 'a/../../b.pdf', '/paper.pdf'],
  ['a file that cannot be read', 'b.pdf', '/folder'],
])('%s fails the export and leaves the older archive whole', async (_, zipPath, sourcePath) => {
  writeFileSync(join(place.library, 'paper.pdf'), 'paper')
  mkdirSync(join(place.library, 'folder'))
  dialog.chosen = join(place.sources, 'older.zip')
  writeFileSync(dialog.chosen, 'older')
  // A good entry comes first, so the failure is met with part of the contents already accepted.
  const first = { type: 'file', zipPath: 'a.pdf', sourcePath: '/paper.pdf' } as const
  const reply = await exportFolder?.({
    zipName: 'a',
    entries: [first, { type: 'file', zipPath, sourcePath }],
  })
  expect(reply).toMatchObject({
    success: false,
    message: expect.stringMatching(/^Failed to create zip file: /),
  })
  expect(readFileSync(dialog.chosen, 'utf8')).toBe('older')
  // No half-written file may remain beside the older archive either.
  expect(readdirSync(place.sources)).toEqual(['older.zip'])
})

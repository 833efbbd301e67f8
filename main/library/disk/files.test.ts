/*
 * Checks on a real folder how record paths resolve, what removing a document takes along, and
 * which side file a reader gets. The removal tests create files with `put`, write the index with
 * `list`, call `removeDocument`, and then compare what is left on disk. The index has to be
 * written before the removal, because its records decide what must stay.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../../bridge/records'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { readSideFile, resolveWorkspaceFilePath, sideFile, updateLibraryFileIndex } from './files'
import { removeDocument } from './remove-document'

const place = temporaryLibrary()

function put(...paths: string[]) {
  for (const path of paths) {
    mkdirSync(dirname(join(place.library, path)), { recursive: true })
    // The content is valid JSON, so `readSideFile` parses it to `['stored']`. Where documents and
    // pictures are removed, only their presence counts.
    writeFileSync(join(place.library, path), '["stored"]')
  }
}

/**
 * Replaces the whole index, since the callback ignores the records it is given. Without paths it
 * leaves an empty index. Each path also serves as the record's id.
 */
const list = (...paths: string[]) =>
  updateLibraryFileIndex(place.library, () =>
    paths.map((path) => ({ fileId: path, path }) as LibraryFileRecord),
  )

test('a record is found in its own library, else in the current one', async () => {
  const [one, two] = [join(place.root, 'One.library'), join(place.root, 'Two.library')]
  writeWorkspaces({ one, two })
  // The test puts no file at this path: resolving checks where a path leads, not whether something
  // is there.
  expect(await resolveWorkspaceFilePath('/pdf/a/a.pdf')).toEqual({
    path: join(one, 'pdf/a/a.pdf'),
    dirPath: join(one, 'pdf/a'),
    dataDest: one,
  })
  expect(await resolveWorkspaceFilePath('/a.pdf', 'two')).toMatchObject({ path: join(two, 'a.pdf') })
  expect(await resolveWorkspaceFilePath('/a.pdf', 'never listed')).toMatchObject({ path: join(one, 'a.pdf') })
})

/**
 * Each case has the files on disk, the listed paths, the document that is removed, and the paths that are gone
 * afterwards.
 */
test.each([
  ['its own folder', ['pdf/a/a.pdf', 'pdf/a/cover.png'], [], '/pdf/a/a.pdf', ['pdf/a']],
  ['the folder of a download', ['.pdf/a/a.pdf', '.pdf/b/b.pdf'], [], '/.pdf/a/a.pdf', ['.pdf/a']],
  ['a saved link', ['link/a/page.mhtml', 'link/a/meta.json'], [], '/link/a/page.mhtml', ['link/a']],
  [
    'a folder with another document',
    ['pdf/a/a.pdf', 'pdf/a/zh.pdf'],
    ['/pdf/a/zh.pdf'],
    '/pdf/a/a.pdf',
    ['pdf/a/a.pdf'],
  ],
  ['a folder of the user', ['papers/a/b.pdf', 'papers/a/c.txt'], [], '/papers/a/b.pdf', ['papers/a/b.pdf']],
  [
    'the root',
    ['a.pdf', 'a.pdf.annotations.json', 'b.pdf', 'tags.json'],
    [],
    '/a.pdf',
    ['a.pdf', 'a.pdf.annotations.json'],
  ],
  ['the root, named like a list', ['tags', 'tags.json'], [], '/tags', ['tags']],
  ['still listed', ['pdf/a/a.pdf'], ['/pdf/a/a.pdf'], '/pdf/a/a.pdf', []],
  ['still listed in another spelling', ['pdf/a/a.pdf'], ['pdf//A/a.pdf'], '/pdf/a/a.pdf', []],
  ['never there', ['pdf/b/b.pdf'], [], '/pdf/a/a.pdf', []],
])('removing a document takes only what is its own: %s', async (_, stored, listed, removed, gone) => {
  put(...stored)
  await list(...listed)
  await removeDocument({ path: removed })
  // The added slash makes a folder cover what lies below it, but not names that merely begin
  // alike: "a.pdf" does not cover "a.pdf.annotations.json", so that case lists both.
  const isGone = (path: string) => gone.some((one) => path === one || path.startsWith(`${one}/`))
  expect(stored.filter((path) => !existsSync(join(place.library, path)))).toEqual(stored.filter(isGone))
  // The check above sees only stored files, so an emptied folder such as "pdf/a" would escape it.
  expect(gone.filter((path) => existsSync(join(place.library, path)))).toEqual([])
})

// Only "a" names a picture folder that belongs to the document alone. "listed" is the id of
// another record, and the rest, joined to "note", give that folder itself or its parent, so both
// pictures must stay.
test.each([
  ['a', ['note/listed/1.png']],
  ...['listed', '', '.', '..', 'a/..'].map((id): [string, string[]] => [
    id,
    ['note/a/1.png', 'note/listed/1.png'],
  ]),
])('a text file with the id "%s" takes only its own pictures along', async (fileId, kept) => {
  const pictures = ['note/a/1.png', 'note/listed/1.png']
  put('md/a/a.md', ...pictures)
  await list('listed')
  await removeDocument({ path: '/md/a/a.md', fileId })
  expect(pictures.filter((path) => existsSync(join(place.library, path)))).toEqual(kept)
})

test('documents in the root have side files of their own, and still read those that they once shared', async () => {
  put('a.pdf', 'b.pdf', 'translates.json', 'conversations.json')
  expect(await readSideFile('/a.pdf', 'translates.json')).toEqual(['stored'])
  // For a document in the root this is "a.pdf.translates.json", so the shared "translates.json"
  // stays as it was for b.pdf.
  writeFileSync(await sideFile('/a.pdf', 'translates.json'), '["mine"]')
  expect(await readSideFile('/a.pdf', 'translates.json')).toEqual(['mine'])
  expect(await readSideFile('/b.pdf', 'translates.json')).toEqual(['stored'])
  expect(await readSideFile('/a.pdf', 'conversations.json')).toBeNull() // This file is the library's own list.
})

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { FolderRecord, LibraryFileRecord, TrashEntry } from '../../../bridge/records'
import { ask } from '../testing/ask'
import { temporaryLibrary } from '../testing/fixtures'

/** Called after each file that is put in its place. */
const placed = vi.hoisted(() => ({ listener: () => {} }))
vi.mock('node:fs/promises', async (importOriginal) => {
  const original = await importOriginal<typeof import('node:fs/promises')>()
  const rename: typeof original.rename = async (...args) => {
    await original.rename(...args)
    placed.listener()
  }
  return { ...original, rename }
})

const place = temporaryLibrary()

const file = (fileId: string) =>
  ({ fileId, name: fileId, classify: 'pdf', path: `/pdf/${fileId}/${fileId}.pdf` }) as LibraryFileRecord
const trashed = (record: LibraryFileRecord) =>
  ({ id: record.fileId, classify: 'pdf', name: record.name, originalData: record }) as TrashEntry
const folder = { folderId: 'f', name: 'Folder', pid: '', level: 0 } as FolderRecord
const trashedFolder = {
  ...{ id: 'f', classify: 'folders', name: 'Folder', originalData: folder },
  ...{ folders: [folder], files: [file('c')] },
} as TrashEntry

const stored = (name: string) => JSON.parse(readFileSync(join(place.library, name), 'utf8'))

function storedIds(): string[] {
  const inTrash = (stored('trash.json') as TrashEntry[]).flatMap(({ id, files = [] }) => [
    id,
    ...files.map(({ fileId }) => fileId),
  ])
  const listed = [
    ...stored('file.json').map((record: LibraryFileRecord) => record.fileId),
    ...stored('folder.json').map((record: FolderRecord) => record.folderId),
  ]
  return [...listed, ...inTrash].sort()
}

beforeEach(async () => {
  placed.listener = () => {}
  await ask('file.getLibraryIndex')
  const [files, trash] = [
    [file('a'), file('b')],
    [trashedFolder, trashed(file('d'))],
  ]
  await ask('file.saveLibraryIndex', { files, folders: [], trash })
})

test.each<[string, () => Promise<unknown>]>([
  [
    'into the trash',
    () =>
      ask('file.saveLibraryIndex', {
        files: [file('b')],
        trash: [trashed(file('a')), trashedFolder, trashed(file('d'))],
      }),
  ],
  [
    'out of it',
    () =>
      ask('file.saveLibraryIndex', {
        files: [file('c'), file('a'), file('b')],
        folders: [folder],
        trash: [trashed(file('d'))],
      }),
  ],
  [
    'both ways at once',
    () =>
      ask('file.saveLibraryIndex', {
        files: [file('c'), file('d'), file('b')],
        folders: [folder],
        trash: [trashed(file('a'))],
      }),
  ],
])('whenever the host is killed during a move, each record is in at least one list: %s', async (_, move) => {
  const seen: string[][] = []
  placed.listener = () => seen.push([...new Set(storedIds())])
  await move()
  expect(seen.length).toBeGreaterThan(1)
  for (const ids of seen) expect(ids).toEqual(['a', 'b', 'c', 'd', 'f'])
  expect(storedIds()).toEqual(['a', 'b', 'c', 'd', 'f'])
})

test('a document that another computer has deleted for good does not return when the host is killed during a move', async () => {
  writeFileSync(join(place.library, 'trash.json'), JSON.stringify([trashedFolder]))
  const seen: string[] = []
  placed.listener = () => seen.push(...storedIds())
  const trash = [trashed(file('a')), trashed(file('d'))]
  await ask('file.saveLibraryIndex', { files: [file('c'), file('b')], folders: [folder], trash })
  expect(seen).toContain('a')
  expect(seen).not.toContain('d')
})

test('a restored document that another computer has deleted for good is told', async () => {
  const [gone, kept] = [trashed(file('d')), trashed(file('e'))]
  await ask('file.saveTrash', [gone, kept])
  mkdirSync(join(place.library, 'pdf/e'), { recursive: true })
  writeFileSync(join(place.library, 'pdf/e/e.pdf'), '') // It has not been deleted from the disk yet.
  writeFileSync(join(place.library, 'trash.json'), '[]')
  const files = ['a', 'b', 'd', 'e'].map(file)
  expect(await ask('file.saveLibraryIndex', { files, trash: [] })).toEqual(['d'])
})

test('when one list of a move cannot be written, the others stay as they are', async () => {
  const unwritable = { ...file('b'), size: 1n as unknown as number }
  const move = ask('file.saveLibraryIndex', { trash: [trashed(file('a'))], files: [unwritable] })
  await expect(move).rejects.toThrow(TypeError)
  expect(storedIds()).toEqual(['a', 'b', 'c', 'd', 'f'])
  expect(stored('file.json')).toHaveLength(2)
})

test('moves and other saves are stored in the order in which they arrive', async () => {
  const saves = [
    ask('file.saveLibraryIndex', { trash: [], files: [file('a'), file('b'), file('d')] }),
    ask('file.updateData', [file('a'), file('d')]),
    ask('file.saveTrash', [trashed(file('b'))]),
    ask('file.saveLibraryIndex', { trash: [trashed(file('b')), trashed(file('a'))], files: [file('d')] }),
    ask('file.updateData', [{ ...file('d'), name: 'New' }]),
  ]
  await Promise.all(saves)
  expect(stored('file.json')).toEqual([{ ...file('d'), name: 'New' }])
  expect(stored('trash.json')).toHaveLength(2)
})

test('a damaged list does not hide the others', async () => {
  writeFileSync(join(place.library, 'trash.json'), '[{')
  expect(await ask('file.getLibraryIndex')).toMatchObject({
    files: [{ fileId: 'a' }, { fileId: 'b' }],
    folders: [],
    trash: { message: expect.stringContaining('damaged') },
  })
})

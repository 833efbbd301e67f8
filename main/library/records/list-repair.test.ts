/*
 * Each test puts a temporary library into some state on the disk, asks for a repair, and checks
 * what the lists hold afterwards. List files are written as raw text, so that they can be cut off,
 * empty or of the wrong shape. The first test lets the host make the last good copies itself,
 * another writes one by hand, and the last expects no change.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { FolderRecord, LibraryFileRecord } from '../../../bridge/records'
import { noteErased } from '../disk/erased-documents'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'

const place = temporaryLibrary()
// Records found on the disk get the id of this workspace, which is why expectations add "default"
// to them.
beforeEach(() => writeWorkspaces({ default: place.library }))

function write(path: string, content: string) {
  const file = join(place.library, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

/** Stores a document with the record that an import writes beside it. */
function addDocument(fileId: string): LibraryFileRecord {
  const record = { fileId, name: `Name of ${fileId}`, classify: 'pdf', path: `/pdf/${fileId}/${fileId}.pdf` }
  // An empty file will do, as the repair only asks whether the document exists.
  write(record.path, '')
  write(`pdf/${fileId}/metadata.json`, JSON.stringify(record))
  return record as LibraryFileRecord
}

test('damaged lists come back as they last were, with the documents that were added since', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const folder = { folderId: 'f', name: 'F', pid: '', level: 0, workspaceId: 'default' } as FolderRecord
  const renamed = { ...addDocument('a'), name: 'Renamed', folderId: 'f' }
  const trashed = addDocument('c')
  // The last good list will name this one, but it has no file, so the repair must drop it.
  const erased = { ...trashed, fileId: 'erased', path: '/pdf/erased/erased.pdf' }
  await ask('workspace.getFolderData')
  await ask('workspace.saveFolderData', [folder])
  await ask('file.getData')
  await ask('file.updateData', [renamed, trashed, erased])
  vi.advanceTimersByTime(5 * 60_000)
  const copies = ['.file.json.last-good', '.folder.json.last-good']
  await vi.waitFor(() => expect(readdirSync(place.library)).toEqual(expect.arrayContaining(copies)))
  vi.useRealTimers()

  // Added after the copy was made, so only its metadata.json can bring it back.
  const added = addDocument('b')
  // The last good file.json still names c, which must stay out because the trash has it now.
  write('trash.json', JSON.stringify([{ id: 'c', name: 'C', classify: 'pdf', originalData: trashed }]))
  write('file.json', '[{"fileId":"a","na')
  write('folder.json', '')
  for (const request of ['file.getData', 'workspace.getFolderData'] as const)
    await expect(ask(request)).rejects.toMatchObject({ code: 'listDamaged' })
  await ask('file.repairLists')
  // Found documents come before those of the last good list, hence b before a. The name "Renamed"
  // shows that this list wins over metadata.json, which still says "Name of a".
  expect(await ask('file.getData')).toEqual(
    [added, renamed].map((record) => ({ ...record, workspaceId: 'default' })),
  )
  expect(await ask('workspace.getFolderData')).toEqual([folder])
  const [aside] = readdirSync(place.library).filter((name) => name.startsWith('file.json.damaged-'))
  expect(readFileSync(join(place.library, String(aside)), 'utf8')).toBe('[{"fileId":"a","na')
})

test('without a last good version, documents are found in the library, and folders by their documents', async () => {
  const found = { ...addDocument('a'), workspaceId: 'default' }
  write('pdf/gone/metadata.json', JSON.stringify({ ...found, fileId: 'gone', path: '/pdf/gone/gone.pdf' }))
  write('pdf/.DS_Store', '')
  noteErased([addDocument('erased')]) // The power failed before its files were deleted.
  write('file.json', '')
  await ask('file.repairLists')
  expect(await ask('file.getData')).toEqual([found])

  await ask('file.updateData', [{ ...found, folderId: 'f' }])
  // This parses but is no list, so it counts as damaged too.
  write('folder.json', '{}')
  await ask('file.repairLists')
  expect(await ask('workspace.getFolderData')).toMatchObject([{ folderId: 'f', name: '', pid: '', level: 0 }])
})

test('a damaged trash gets back what was moved there since its last good version', async () => {
  const toEntry = (record: LibraryFileRecord) => ({
    id: record.fileId,
    classify: 'pdf',
    originalData: record,
  })
  // "moved" is in neither file.json nor the last good trash, so the repair takes it for trashed.
  // "erased" is in that trash but has no files, and is dropped.
  const [listed, old, moved] = [addDocument('a'), toEntry(addDocument('old')), addDocument('moved')]
  const erased = toEntry({ ...listed, fileId: 'erased', path: '/pdf/erased/erased.pdf' })
  write('.trash.json.last-good', JSON.stringify([old, erased]))
  write('trash.json', '[{')
  write('file.json', JSON.stringify([listed]))
  await ask('file.repairLists')
  const trash = await ask('file.getTrash')
  expect(trash.map(({ id }) => id)).toEqual(['moved', 'old'])
  expect(trash[0]?.originalData).toEqual({ ...moved, workspaceId: 'default' })
})

test('lists that can be read are left alone', async () => {
  // The blank would vanish if the list were parsed and stored again.
  write('file.json', '[ ]')
  write('questions.json', '{ }')
  await ask('file.repairLists')
  expect(readFileSync(join(place.library, 'file.json'), 'utf8')).toBe('[ ]')
  // A missing list is not a damaged one, so none is created.
  expect(readdirSync(place.library).sort()).toEqual(['file.json', 'questions.json'])
})

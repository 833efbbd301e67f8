import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { LibraryFileRecord } from '../../../bridge/records'
import { resolveUserDataPath } from '../../host'
import { documentRecord, trashEntry } from '../sync/testing/folder'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { noteErased } from './erased-documents'

const place = temporaryLibrary()
const record = (id: string) => ({ ...documentRecord(id), workspaceId: '' })
const notesPath = () => resolveUserDataPath('erased-documents.jsonl')

function writeDocument(id: string) {
  mkdirSync(join(place.library, 'pdf', id), { recursive: true })
  writeFileSync(join(place.library, record(id).path), 'text')
}

/** The next start knows only what is on the disk. */
async function startAgain() {
  vi.resetModules()
  const { eraseLeftDocuments } = await import('./erased-documents')
  return eraseLeftDocuments()
}

test('documents that the host had no time to delete are deleted at the next start, unless they are listed again', async () => {
  const ids = ['erased', 'in folder', 'restored', 'trashed again', 'trashed in a folder']
  for (const id of ids) writeDocument(id)
  noteErased(ids.map(record))
  const folder = { id: 'f', classify: 'folders', files: [record('trashed in a folder')], folders: [] }
  writeFileSync(join(place.library, 'file.json'), JSON.stringify([record('restored')]))
  writeFileSync(
    join(place.library, 'trash.json'),
    JSON.stringify([trashEntry(record('trashed again')), folder]),
  )

  expect(await startAgain()).toBe(true)
  expect(readdirSync(join(place.library, 'pdf')).sort()).toEqual(ids.slice(2))
  expect(existsSync(notesPath())).toBe(false)
})

test('what cannot be deleted stays noted, also while its library is missing', async () => {
  writeDocument('a')
  await ask('file.saveTrash', [], [])
  const away = join(place.root, 'away')
  noteErased([record('a')])
  renameSync(place.library, away)
  expect(await startAgain()).toBe(false)
  expect(readFileSync(notesPath(), 'utf8')).toContain('/pdf/a/a.pdf')
  renameSync(away, place.library)
  expect(await startAgain()).toBe(true)
  expect(existsSync(join(place.library, 'pdf/a'))).toBe(false)
})

test('documents of a deleted folder that could not be removed follow at the next start', async () => {
  writeWorkspaces({ default: place.library })
  writeDocument('a')
  await ask('file.updateData', [{ ...record('a'), folderId: 'f' } as LibraryFileRecord])
  writeFileSync(join(place.library, 'trash.json'), '[{') // Nobody knows whether the document is in the trash.
  await ask('workspace.deleteFolder', 'f')
  expect(existsSync(join(place.library, 'pdf/a'))).toBe(true)
  writeFileSync(join(place.library, 'trash.json'), '[]')
  expect(await startAgain()).toBe(true)
  expect(existsSync(join(place.library, 'pdf/a'))).toBe(false)
})

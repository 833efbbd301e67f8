import { appendFileSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { LibraryFileRecord, TrashEntry } from '../../../bridge/records'
import { resolveUserDataPath } from '../../host'
import { ask } from '../testing/ask'
import { temporaryLibrary } from '../testing/fixtures'
import { makeDocumentFolder } from './document-folder'
import { updateLibraryFileIndex } from './files'
import { removeUnlistedFolder } from './remove-document'

const place = temporaryLibrary()

const pdf = (fileId: string) => ({ fileId, path: `/pdf/${fileId}/${fileId}.pdf` }) as LibraryFileRecord

test('a document that was never listed is removed at the next start', async () => {
  for (const id of ['listed', 'trashed', 'unlisted']) await makeDocumentFolder(place.library, 'pdf', id)
  await updateLibraryFileIndex(place.library, () => [pdf('listed')])
  // The user has deleted this document before the list that named it was stored.
  await ask('file.saveTrash', [
    { id: 'trashed', classify: 'pdf', originalData: pdf('trashed') } as TrashEntry,
  ])

  // The host was killed before it noticed that this folder existed already. It may belong to a document in the trash.
  const note = { library: place.library, kind: 'pdf', id: 'old', time: Date.now() + 60_000 }
  mkdirSync(join(place.library, 'pdf/old'))
  appendFileSync(resolveUserDataPath('unlisted-documents.jsonl'), JSON.stringify(note))

  vi.resetModules() // The next start knows only what is on disk.
  const { removeUnlistedDocuments } = await import('./unlisted-documents')
  await removeUnlistedDocuments(removeUnlistedFolder)
  expect(readdirSync(join(place.library, 'pdf'))).toEqual(['listed', 'old', 'trashed'])
})

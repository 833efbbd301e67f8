// A program for a test, which runs it several times. It moves its own documents into the trash and back until it is
// killed. It prints "?" and the id before each move, "+" or "-" and the id when the document is stored in the library or in
// the trash, and "!" and the id of any document that it finds in neither.
import { writeSync } from 'node:fs'
import { basename } from 'node:path'
import type { LibraryFileRecord, LibraryIndex, TrashEntry } from '../../../bridge/records'
import { onSharedChange } from '../lists/shared-files'
import { libraryIndexRequests } from '../records/library-index'

const OWN_DOCUMENTS = 3

const host = basename(process.env.SIVU_USER_DATA as string)
const own = Array.from({ length: OWN_DOCUMENTS }, (_, index) => `${host}-${index}`)
const known = new Set<string>()

let isOutdated = true
onSharedChange(() => {
  isOutdated = true
})

let { files, trash } = await load()
const isListed = (id: string) => files.some(({ fileId }) => fileId === id)

// Like the window, the program restores what an interrupted move has left in both lists.
const doubled = trash.filter(({ id }) => isListed(id))
if (doubled.length) {
  trash = trash.filter((entry) => !doubled.includes(entry))
  await libraryIndexRequests['file.saveLibraryIndex']({ files: [...files], trash })
}

for (let turn = 0; ; turn++) {
  if (isOutdated) ({ files, trash } = await load())
  const id = own[turn % OWN_DOCUMENTS] as string
  const record = { fileId: id, name: id, path: '', classify: 'pdf' } as LibraryFileRecord
  const isLeaving = isListed(id)
  writeSync(1, `?${id}\n`)
  files = isLeaving ? files.filter(({ fileId }) => fileId !== id) : [record, ...files]
  trash = trash.filter((entry) => entry.id !== id)
  if (isLeaving) trash = [{ id, name: id, classify: 'pdf', originalData: record } as TrashEntry, ...trash]
  await libraryIndexRequests['file.saveLibraryIndex']({ files, trash })
  known.add(id)
  writeSync(1, `${isLeaving ? '-' : '+'}${id}\n`)
}

async function load() {
  isOutdated = false
  const index = (await libraryIndexRequests['file.getLibraryIndex']()) as LibraryIndex
  const found = new Set([...index.files.map(({ fileId }) => fileId), ...index.trash.map(({ id }) => id)])
  for (const id of known) if (!found.has(id)) writeSync(1, `!${id}\n`)
  for (const id of found) known.add(id)
  return index
}

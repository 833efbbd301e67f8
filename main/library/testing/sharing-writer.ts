// A program for a test, which runs it several times. It adds documents to a list and deletes them until it is killed.
// It prints "?" and the id before each change, and "+" or "-" and the id when the change is stored.
import { writeSync } from 'node:fs'
import type { LibraryFileRecord } from '../../../bridge/records'
import { onSharedChange } from '../lists/shared-files'
import { listRequests } from '../records/lists'

const MAX_OWN_RECORDS = 5

let isOutdated = true
onSharedChange(() => {
  isOutdated = true
})

const own: string[] = []
let list: LibraryFileRecord[] = []
for (;;) {
  if (isOutdated) {
    isOutdated = false
    list = await listRequests['file.getData'](undefined)
  }
  const isAdding = own.length < MAX_OWN_RECORDS
  const id = isAdding ? crypto.randomUUID() : (own.shift() as string)
  if (isAdding) own.push(id)
  const record = { fileId: id, name: id, path: '', classify: 'pdf' } as LibraryFileRecord
  list = isAdding ? [record, ...list] : list.filter(({ fileId }) => fileId !== id)
  writeSync(1, `?${id}\n`)
  await listRequests['file.updateData'](list, undefined)
  writeSync(1, `${isAdding ? '+' : '-'}${id}\n`)
}

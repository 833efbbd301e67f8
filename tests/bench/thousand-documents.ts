// The library that is synced and backed up: each document has two side files.
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { Folder } from '../../main/library/sync/testing/folder'
import { makeAnnotations, writeLibrary } from '../pdf-library'

const DOCUMENTS = 1000
const DOCUMENT_BYTES = 100_000

export function writeDocuments(userData: string): Folder {
  const names = Array.from({ length: DOCUMENTS }, (_, index) => `paper-${index}`)
  // All documents share these bytes, so 100 MB of library need only 100 kB of random data.
  const pdf = randomBytes(DOCUMENT_BYTES)
  writeLibrary(
    userData,
    names.map((name) => ({ name, pdf, annotations: makeAnnotations(name, 1, 1) })),
  )
  const library = new Folder(join(userData, 'Sivu.library'))
  // Puts each record a second time beside its document, which together with the annotations makes
  // the two side files.
  for (const record of library.list('file.json'))
    library.write({ [`pdf/${record.fileId}/metadata.json`]: record })
  return library
}

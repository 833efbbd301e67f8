// Reads documents that are zip files, such as EPUB books and DOCX texts.
import { buffer } from 'node:stream/consumers'
import yauzl from 'yauzl'
import { findBookFolder } from '../../../base/book-folder'

// No cover or chapter is larger, but a malicious entry can unpack to any size.
const MAX_BYTES_IN_MEMORY = 64 * 1024 * 1024

export interface ZipPackage {
  zip: yauzl.ZipFile
  /** The entries of files by name, without folders. The files of a book are named from its own folder. */
  entries: Map<string, yauzl.Entry>
}

export async function withPackage<T>(path: string, use: (contents: ZipPackage) => Promise<T>): Promise<T> {
  const zip = await yauzl.openPromise(path, { autoClose: false, lazyEntries: true })
  try {
    const files: yauzl.Entry[] = []
    for await (const entry of zip.eachEntry()) {
      if (!entry.fileName.endsWith('/')) files.push(entry)
    }
    const folder = findBookFolder(files.map(({ fileName }) => fileName))
    const own = files.filter(({ fileName }) => fileName.startsWith(folder))
    const entries = new Map(own.map((entry) => [entry.fileName.slice(folder.length), entry]))
    return await use({ zip, entries })
  } finally {
    zip.close()
  }
}

export async function readEntry(
  contents: ZipPackage,
  name: string,
  maxBytes = MAX_BYTES_IN_MEMORY,
): Promise<Buffer> {
  const entry = findEntry(contents, name)
  if (entry.uncompressedSize > maxBytes) throw new Error(`"${name}" is too large`)
  return buffer(await contents.zip.openReadStreamPromise(entry))
}

/** Unpacks only the first bytes of an entry. */
export async function readEntryStart(contents: ZipPackage, name: string, bytes: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of await contents.zip.openReadStreamPromise(findEntry(contents, name))) {
    chunks.push(chunk)
    length += chunk.length
    if (length >= bytes) break
  }
  return Buffer.concat(chunks, Math.min(length, bytes))
}

function findEntry({ entries }: ZipPackage, name: string): yauzl.Entry {
  const entry = entries.get(name)
  if (!entry) throw new Error(`The document has no "${name}"`)
  return entry
}

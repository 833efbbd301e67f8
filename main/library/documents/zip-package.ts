// Documents that are zip files inside, such as EPUB books and DOCX texts.
import { buffer } from 'node:stream/consumers'
import yauzl from 'yauzl'

const MAX_BYTES_IN_MEMORY = 64 * 1024 * 1024 // no cover or chapter is larger, but a crafted entry unpacks to anything

export interface ZipPackage {
  zip: yauzl.ZipFile
  /** Files by name. */
  entries: Map<string, yauzl.Entry>
}

export async function withPackage<T>(path: string, use: (contents: ZipPackage) => Promise<T>): Promise<T> {
  const zip = await yauzl.openPromise(path, { autoClose: false, lazyEntries: true })
  try {
    const entries = new Map<string, yauzl.Entry>()
    for await (const entry of zip.eachEntry()) {
      if (!entry.fileName.endsWith('/')) entries.set(entry.fileName, entry)
    }
    return await use({ zip, entries })
  } finally {
    zip.close()
  }
}

export async function readEntry({ zip, entries }: ZipPackage, name: string): Promise<Buffer> {
  const entry = entries.get(name)
  if (!entry) throw new Error(`The document has no "${name}"`)
  if (entry.uncompressedSize > MAX_BYTES_IN_MEMORY) throw new Error(`"${name}" is too large`)
  return buffer(await zip.openReadStreamPromise(entry))
}

// Writes the archives of all exports. Files are streamed one at a time, so large ones need no more memory.
import { createReadStream, createWriteStream, type ReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import yazl from 'yazl'
import { placeFile } from '../../host'
import { classifyExtension } from '../disk/files'

export type ZipEntry = ({ content: string | Buffer } | { file: string }) & {
  /** The path inside the archive, with forward slashes. */
  name: string
  /** By default only text is compressed, because the formats of other documents already are. */
  compress?: boolean
}

const READ_CHUNK_BYTES = 1024 * 1024

/** Throws for a name that leads out of the archive. A failure leaves an older file at `target` as it was. */
export async function writeZip(target: string, entries: Iterable<ZipEntry>): Promise<void> {
  const zip = new yazl.ZipFile()
  const output = zip.outputStream as PassThrough
  const fail = (error: Error) => output.destroy(error)
  zip.on('error', fail)
  let reading: ReadStream | undefined
  const add = (entry: ZipEntry, mtime?: Date) => {
    const { name, compress = isText(name) } = entry
    if ('content' in entry) return zip.addBuffer(Buffer.from(entry.content), name, { compress })
    // Each file is opened only when it is written, and no size is stated beforehand, because the user may change it
    // meanwhile.
    zip.addReadStreamLazy(name, { compress, mtime }, (provide) => {
      if (output.destroyed) return
      reading = createReadStream(entry.file, { highWaterMark: READ_CHUNK_BYTES }).on('error', fail)
      provide(null, reading)
    })
  }
  try {
    // An import compares these times to find the newer version.
    const timed: [ZipEntry, Date?][] = []
    for (const entry of entries) timed.push([entry, 'file' in entry ? await mtimeOf(entry.file) : undefined])
    await placeFile(target, (beside) => {
      for (const [entry, mtime] of timed) add(entry, mtime)
      zip.end()
      return pipeline(output, createWriteStream(beside))
    })
  } finally {
    output.destroy()
    reading?.destroy()
  }
}

/** Returns undefined for a missing file. Writing it to the archive then fails. */
const mtimeOf = (file: string): Promise<Date | undefined> =>
  stat(file).then(
    ({ mtime }) => mtime,
    () => undefined,
  )

const isText = (name: string) => ['md', 'unknown'].includes(classifyExtension(extname(name).toLowerCase()))

// Files of the library as a sync reads them.
import { createHash } from 'node:crypto'
import { createWriteStream, type Dirent, type Stats } from 'node:fs'
import { type FileHandle, open, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { ifMissing } from '../../host'
import type { Body } from './webdav/connection'

const CHUNK_BYTES = 256 * 1024
const WRITE_BUFFER_BYTES = 2 * 1024 * 1024 // The download goes on while the disk writes.

/** Changes with the file's content. Undefined when the file is missing. */
export const stampOf = (file: string): Promise<string | undefined> => stat(file).then(toStamp, ifMissing)

export interface LocalEntry {
  kind: 'file' | 'folder' | 'other'
  /** Of a file, when the folder was read. */
  stamp?: string
}

/** By name. A missing folder is empty. */
export async function scanFolder(folder: string): Promise<Map<string, LocalEntry>> {
  const toEntry = async (entry: Dirent): Promise<[string, LocalEntry]> => {
    if (entry.isFile()) return [entry.name, { kind: 'file', stamp: await stampOf(join(folder, entry.name)) }]
    return [entry.name, { kind: entry.isDirectory() ? 'folder' : 'other' }]
  }
  const entries = (await readdir(folder, { withFileTypes: true }).catch(ifMissing)) ?? []
  return new Map(await Promise.all(entries.map(toEntry)))
}

/** Stays the same version from the digest to the upload, even if the user saves the file in between. */
export class OpenFile implements Body {
  private constructor(
    private readonly handle: FileHandle,
    private readonly file: string,
    readonly size: number,
    readonly stamp: string,
  ) {}

  /** Undefined when the file is missing. */
  static async open(file: string): Promise<OpenFile | undefined> {
    const handle = await open(file).catch(ifMissing)
    if (!handle) return undefined
    const facts = await handle.stat()
    return new OpenFile(handle, file, facts.size, toStamp(facts))
  }

  async digest(signal: AbortSignal): Promise<string> {
    const hash = createFileHash()
    for await (const chunk of this.read(Buffer.allocUnsafe(Math.min(CHUNK_BYTES, this.size)))) {
      signal.throwIfAborted()
      hash.update(chunk)
    }
    return hash.digest('base64url')
  }

  /** `reused` is for callers that are done with a chunk before they ask for the next. */
  async *read(reused?: Buffer) {
    for (let position = 0; position < this.size; ) {
      const length = Math.min(CHUNK_BYTES, this.size - position)
      const { buffer, bytesRead } = await this.handle.read(
        reused ?? Buffer.allocUnsafe(length),
        0,
        length,
        position,
      )
      if (!bytesRead) throw new Error(`"${this.file}" became shorter while it was being read`)
      position += bytesRead
      yield buffer.subarray(0, bytesRead)
    }
  }

  close() {
    return this.handle.close()
  }
}

/** Returns the digest that `OpenFile` gives for the same content. */
export async function writeWithDigest(chunks: AsyncIterable<Buffer>, file: string): Promise<string> {
  const hash = createFileHash()
  async function* hashed() {
    for await (const chunk of chunks) {
      hash.update(chunk)
      yield chunk
    }
  }
  // Flushed, because after a power cut an empty file would pass for an edit made here.
  const output = createWriteStream(file, { flush: true, highWaterMark: WRITE_BUFFER_BYTES })
  const closed = new Promise<void>((resolve) => output.once('close', resolve))
  await pipeline(hashed, output).finally(() => closed) // After a failure the caller removes the file.
  return hash.digest('base64url')
}

const createFileHash = () => createHash('sha256')

const toStamp = ({ size, mtimeMs, ino }: Stats) => `${size} ${mtimeMs} ${ino}`

// Reads and writes files of the library for a sync.
import { createHash } from 'node:crypto'
import { createWriteStream, type Dirent, type Stats } from 'node:fs'
import { type FileHandle, open, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { ifMissing } from '../../host'
import type { Body } from './webdav/connection'

const CHUNK_BYTES = 256 * 1024
const WRITE_BUFFER_BYTES = 2 * 1024 * 1024 // The download continues while the disk writes.

/** Returns a stamp that changes with the file's content, or undefined when the file is missing. */
export const stampOf = (file: string): Promise<string | undefined> => stat(file).then(toStamp, ifMissing)

export interface LocalEntry {
  kind: 'file' | 'folder' | 'other'
  /** The stamp of a file at the time when the folder was read. */
  stamp?: string
}

/** Returns the entries of a folder by name. A missing folder counts as empty. */
export async function scanFolder(folder: string): Promise<Map<string, LocalEntry>> {
  const toEntry = async (entry: Dirent): Promise<[string, LocalEntry]> => {
    if (entry.isFile()) return [entry.name, { kind: 'file', stamp: await stampOf(join(folder, entry.name)) }]
    return [entry.name, { kind: entry.isDirectory() ? 'folder' : 'other' }]
  }
  const entries = (await readdir(folder, { withFileTypes: true }).catch(ifMissing)) ?? []
  return new Map(await Promise.all(entries.map(toEntry)))
}

/**
 * An open file of the library. It gives the same version for the digest and the upload, even if the user saves the file
 * in between.
 */
export class OpenFile implements Body {
  private constructor(
    private readonly handle: FileHandle,
    private readonly file: string,
    readonly size: number,
    readonly stamp: string,
  ) {}

  /** Returns undefined when the file is missing. */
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

  /**
   * All chunks are read into `reused` if it is given. The caller must then be done with a chunk before it asks for the
   * next.
   */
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
  // The file is flushed, because after a power cut an empty file would be taken for an edit of the user.
  const output = createWriteStream(file, { flush: true, highWaterMark: WRITE_BUFFER_BYTES })
  const closed = new Promise<void>((resolve) => output.once('close', resolve))
  await pipeline(hashed, output).finally(() => closed) // After a failure the caller removes the file.
  return hash.digest('base64url')
}

const createFileHash = () => createHash('sha256')

const toStamp = ({ size, mtimeMs, ino }: Stats) => `${size} ${mtimeMs} ${ino}`

import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { MAX_OBJECT_BYTES, PdfParser, UnexpectedEndError, UnsupportedPdfError } from './parser'

const FIRST_BYTES = 64 * 1024 // Most small documents are read completely with this.
const CHUNK_BYTES = 8 * 1024 // Objects that belong together often lie together.
const OBJECT_BYTES = 1024
const MAX_WORK_BYTES = 4 * 1024 * 1024

/**
 * A buffer that all documents share. They are read synchronously, one after the other, and allocating a new buffer
 * would take longer than the reading.
 */
const beginning = Buffer.allocUnsafe(FIRST_BYTES)

interface Chunk {
  start: number
  bytes: Buffer
}

/**
 * Reads only the requested bytes of a document. It reads them synchronously: they are few and, right after the document
 * was stored, still in the system's cache. Reading them in a thread would keep the host busy for ten times as long.
 */
export class PdfBytes {
  readonly size: number
  readonly #chunks: Chunk[]
  #workBytes = 0

  private constructor(private readonly file: number) {
    const length = readSync(file, beginning, 0, FIRST_BYTES, 0)
    this.#chunks = [{ start: 0, bytes: beginning.subarray(0, length) }]
    this.size = length < FIRST_BYTES ? length : fstatSync(file).size
  }

  /** Closes the file when `use` has returned. */
  static open<T>(path: string, use: (bytes: PdfBytes) => T): T {
    const file = openSync(path, 'r')
    try {
      return use(new PdfBytes(file))
    } finally {
      closeSync(file)
    }
  }

  /** Returns fewer bytes at the end of the file. */
  read(position: number, length: number): Buffer {
    if (position >= this.size) throw new UnsupportedPdfError('A place lies behind the end')
    this.countWork(length)
    const end = Math.min(position + length, this.size)
    const chunk =
      this.#chunks.find(({ start, bytes }) => start <= position && end <= start + bytes.length) ??
      this.#load(position, end)
    return chunk.bytes.subarray(position - chunk.start, end - chunk.start)
  }

  /**
   * Calls `read` with a parser for the text from `position` on. When the text is too short for it, `read` is called
   * again with more.
   */
  parse<T>(position: number, read: (parser: PdfParser) => T): T {
    for (let length = OBJECT_BYTES; length <= MAX_OBJECT_BYTES; length *= 8) {
      const text = this.read(position, length).toString('latin1')
      try {
        return read(new PdfParser(text))
      } catch (error) {
        if (!(error instanceof UnexpectedEndError) || text.length < length) throw error
      }
    }
    throw new UnsupportedPdfError('An object is too long')
  }

  /**
   * Counts the work on a document, and throws when it is too much. Some documents are made to keep a reader busy
   * forever.
   */
  countWork(bytes: number) {
    this.#workBytes += bytes
    if (this.#workBytes > MAX_WORK_BYTES) throw new UnsupportedPdfError('The document takes too much effort')
  }

  #load(position: number, end: number): Chunk {
    const start = position - (position % CHUNK_BYTES)
    const length = Math.max(end - start, CHUNK_BYTES)
    this.countWork(length)
    const bytes = Buffer.allocUnsafe(length)
    const chunk = { start, bytes: bytes.subarray(0, readSync(this.file, bytes, 0, length, start)) }
    if (start + chunk.bytes.length < end) throw new UnsupportedPdfError('The file has shrunk')
    this.#chunks.push(chunk)
    return chunk
  }
}

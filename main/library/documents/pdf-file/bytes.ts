import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { MAX_OBJECT_BYTES, NotUnderstood, PdfParser, TextEnds } from './parser'

const FIRST_BYTES = 64 * 1024 // most small documents are read at once
const CHUNK_BYTES = 8 * 1024 // what belongs together often lies together
const OBJECT_BYTES = 1024
const MAX_EFFORT_BYTES = 4 * 1024 * 1024

/** For whichever document is read now: no other can come between. New memory would take longer than the reading. */
const beginning = Buffer.allocUnsafe(FIRST_BYTES)

interface Chunk {
  start: number
  bytes: Buffer
}

/**
 * The bytes of a document, of which only what is asked for is read. The host waits for them: they are few and, after the
 * document was stored, still in memory. To let a thread fetch them would keep the host busy for ten times as long.
 */
export class PdfBytes {
  readonly size: number
  readonly #chunks: Chunk[]
  #effort = 0

  private constructor(private readonly file: number) {
    const length = readSync(file, beginning, 0, FIRST_BYTES, 0)
    this.#chunks = [{ start: 0, bytes: beginning.subarray(0, length) }]
    this.size = length < FIRST_BYTES ? length : fstatSync(file).size
  }

  /** The file is closed again when `use` is done. */
  static open<T>(path: string, use: (bytes: PdfBytes) => T): T {
    const file = openSync(path, 'r')
    try {
      return use(new PdfBytes(file))
    } finally {
      closeSync(file)
    }
  }

  /** Fewer bytes at the end of the file. */
  read(position: number, length: number): Buffer {
    if (position >= this.size) throw new NotUnderstood('A place lies behind the end')
    this.spend(length)
    const end = Math.min(position + length, this.size)
    const chunk =
      this.#chunks.find(({ start, bytes }) => start <= position && end <= start + bytes.length) ??
      this.#load(position, end)
    return chunk.bytes.subarray(position - chunk.start, end - chunk.start)
  }

  /** Hands over as much text from the position on as the parser needs. */
  parse<T>(position: number, read: (parser: PdfParser) => T): T {
    for (let length = OBJECT_BYTES; length <= MAX_OBJECT_BYTES; length *= 8) {
      const text = this.read(position, length).toString('latin1')
      try {
        return read(new PdfParser(text))
      } catch (error) {
        if (!(error instanceof TextEnds) || text.length < length) throw error
      }
    }
    throw new NotUnderstood('An object is too long')
  }

  /** Ends the work on documents that are made to take for ever. */
  spend(bytes: number) {
    this.#effort += bytes
    if (this.#effort > MAX_EFFORT_BYTES) throw new NotUnderstood('The document takes too much effort')
  }

  #load(position: number, end: number): Chunk {
    const start = position - (position % CHUNK_BYTES)
    const length = Math.max(end - start, CHUNK_BYTES)
    this.spend(length)
    const bytes = Buffer.allocUnsafe(length)
    const chunk = { start, bytes: bytes.subarray(0, readSync(this.file, bytes, 0, length, start)) }
    if (start + chunk.bytes.length < end) throw new NotUnderstood('The file has shrunk')
    this.#chunks.push(chunk)
    return chunk
  }
}

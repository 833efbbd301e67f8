// The PDF engine as the host sees it: a thread that starts with the first document and ends when no more come.
import { access } from 'node:fs/promises'
import { Worker } from 'node:worker_threads'

export interface PdfContent {
  pagesCount: number
  /** The document's information dictionary. */
  info: Record<string, unknown>
  /** Its XMP metadata by qualified name. */
  metadata: Record<string, unknown> | null
  /** The text of each page, when it was asked for. */
  pages: string[]
}

interface Answer {
  id: number
  content?: PdfContent
  error?: { name: string; message: string }
}

interface Reading {
  resolve(content: PdfContent): void
  reject(error: Error): void
}

const IDLE_MS = 30_000 // the engine occupies about 100 MB

export class PdfEngineError extends Error {
  /** As the engine names it, or "MissingPdfRuntime". */
  override readonly name: string

  constructor(name: string, message: string, options?: ErrorOptions) {
    super(message, options)
    this.name = name
  }
}

export class PdfEngine {
  readonly #readings = new Map<number, Reading>()
  #lastId = 0
  #thread: Worker | undefined
  #idle: NodeJS.Timeout | undefined

  async read(path: string, { withText }: { withText: boolean }): Promise<PdfContent> {
    await access(path) // the engine's own message for a missing file speaks of a server
    clearTimeout(this.#idle)
    this.#thread ??= this.#start()
    const id = ++this.#lastId
    this.#thread.postMessage({ id, path, withText })
    return new Promise((resolve, reject) => this.#readings.set(id, { resolve, reject }))
  }

  #start(): Worker {
    const thread = new Worker(new URL('./pdf-thread.js', import.meta.url))
    thread.unref()
    thread.on('message', (answer) => this.#receive(answer))
    thread.on('error', (error) => this.#fail(error))
    return thread
  }

  #receive({ id, content, error }: Answer) {
    const reading = this.#readings.get(id)
    this.#readings.delete(id)
    if (content) reading?.resolve(content)
    else reading?.reject(new PdfEngineError(error?.name ?? '', error?.message ?? ''))
    if (!this.#readings.size) this.#idle = setTimeout(() => this.#end(), IDLE_MS).unref()
  }

  #end() {
    this.#thread?.terminate()
    this.#thread = undefined
  }

  /** The engine is missing, or a document has brought it down; the next one gets a new thread. */
  #fail(cause: NodeJS.ErrnoException) {
    this.#thread = undefined
    const error =
      cause.code === 'ERR_MODULE_NOT_FOUND'
        ? new PdfEngineError('MissingPdfRuntime', 'The legacy PDF runtime was not found', { cause })
        : cause
    for (const reading of this.#readings.values()) reading.reject(error)
    this.#readings.clear()
  }
}

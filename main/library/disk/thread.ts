import { Worker } from 'node:worker_threads'

interface Reply {
  id: number
  result?: unknown
  error?: { name: string; message: string; code?: string }
}

interface PendingRequest {
  resolve(result: unknown): void
  reject(error: Error): void
}

const IDLE_MS = 30_000 // An idle thread only takes up memory.

/** A worker thread that starts with the first request and ends when no more come. */
export class Thread {
  readonly #pending = new Map<number, PendingRequest>()
  #lastId = 0
  #worker: Worker | undefined
  #idleTimer: NodeJS.Timeout | undefined

  constructor(private readonly script: URL | string) {}

  /** Starts the worker ahead of the first request. */
  prepare() {
    if (this.#pending.size) return
    this.#worker ??= this.#start()
    this.#scheduleStop()
  }

  ask<T>(request: object): Promise<T> {
    clearTimeout(this.#idleTimer)
    this.#worker ??= this.#start()
    if (!this.#pending.size) this.#worker.ref()
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { resolve: resolve as PendingRequest['resolve'], reject })
      this.#worker?.postMessage({ id, ...request })
    })
  }

  /** Stops the worker even in an endless loop. Pending requests fail with the reason; the next one gets a new worker. */
  async terminate(reason?: Error) {
    const worker = this.#worker
    const pending = [...this.#pending.values()]
    this.#worker = undefined
    this.#pending.clear()
    worker?.removeAllListeners('message')
    await worker?.terminate()
    for (const request of pending) request.reject(reason ?? new Error('The thread was stopped'))
  }

  #start(): Worker {
    const worker = new Worker(this.script)
    worker.on('message', (reply) => this.#receive(reply))
    worker.on('error', (error) => worker === this.#worker && this.terminate(error))
    return worker
  }

  #receive({ id, result, error }: Reply) {
    const request = this.#pending.get(id)
    this.#pending.delete(id)
    // Node.js delivers messages in one go as long as more arrive. If callers sent their next requests from here, quick
    // replies would follow without a pause, and everything else in the process would have to wait.
    setImmediate(() => {
      if (error) request?.reject(Object.assign(new Error(error.message), error))
      else request?.resolve(result)
    })
    if (!this.#pending.size) this.#scheduleStop()
  }

  #scheduleStop() {
    clearTimeout(this.#idleTimer)
    this.#worker?.unref() // An idle worker must not keep the process alive.
    this.#idleTimer = setTimeout(() => this.terminate(), IDLE_MS).unref()
  }
}

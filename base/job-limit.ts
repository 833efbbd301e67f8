/** Runs a limited number of jobs at a time; the others wait in the order in which they came. */
export class JobLimit {
  #running = 0
  readonly #waiting = new Set<() => void>()

  constructor(private readonly limit: number) {}

  /** The signal removes a waiting job from the queue. A job that has started must handle it itself. */
  async run<T>(job: () => Promise<T>, signal?: AbortSignal): Promise<T> {
    signal?.throwIfAborted()
    if (this.#running < this.limit) this.#running++
    else await this.#waitForTurn(signal)
    try {
      return await job()
    } finally {
      const [next] = this.#waiting
      if (next) next()
      else this.#running--
    }
  }

  #waitForTurn(signal?: AbortSignal): Promise<void> {
    return new Promise((resolve, reject) => {
      const start = () => {
        this.#waiting.delete(start)
        signal?.removeEventListener('abort', abort)
        resolve()
      }
      const abort = () => {
        this.#waiting.delete(start)
        reject(signal?.reason)
      }
      this.#waiting.add(start)
      signal?.addEventListener('abort', abort, { once: true })
    })
  }
}

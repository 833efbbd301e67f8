/** The abort controllers of running requests, by the key under which a request can be stopped. */
export class RunningRequests {
  readonly #controllers = new Map<string, AbortController>()

  /** Stops an earlier request with the same key. */
  async run<T>(key: string, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    this.stop(key)
    const controller = new AbortController()
    this.#controllers.set(key, controller)
    try {
      return await work(controller.signal)
    } finally {
      if (this.#controllers.get(key) === controller) this.#controllers.delete(key)
    }
  }

  /** Returns false when no request runs under the key. */
  stop(key: string): boolean {
    this.#controllers.get(key)?.abort()
    return this.#controllers.delete(key)
  }

  stopAll() {
    for (const key of this.#controllers.keys()) this.stop(key)
  }
}

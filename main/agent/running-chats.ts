/** What is being answered, by the name that the window has given it. */
export class RunningChats {
  readonly #controllers = new Map<string, AbortController>()

  /** Stops an earlier one of that name. */
  async run<T>(signalId: string, answer: (signal: AbortSignal) => Promise<T>): Promise<T> {
    this.stop(signalId)
    const controller = new AbortController()
    this.#controllers.set(signalId, controller)
    try {
      return await answer(controller.signal)
    } finally {
      if (this.#controllers.get(signalId) === controller) this.#controllers.delete(signalId)
    }
  }

  /** False when there is none. */
  stop(signalId: string): boolean {
    this.#controllers.get(signalId)?.abort()
    return this.#controllers.delete(signalId)
  }

  stopAll() {
    for (const signalId of this.#controllers.keys()) this.stop(signalId)
  }
}

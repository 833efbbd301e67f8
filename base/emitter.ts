/** Typed events of one object: event name → payload. */
export class Emitter<Events> {
  readonly #listeners = new Map<keyof Events, Set<(payload: never) => void>>()

  /** With `onListenerError`, a listener that throws neither reaches the sender nor keeps the others from running. */
  constructor(private readonly onListenerError?: (error: unknown) => void) {}

  /** Returns a function that removes the listener. */
  on<Name extends keyof Events>(name: Name, listener: (payload: Events[Name]) => void): () => void {
    const listeners = this.#listeners.get(name) ?? new Set()
    this.#listeners.set(name, listeners.add(listener))
    return () => this.off(name, listener)
  }

  off<Name extends keyof Events>(name: Name, listener: (payload: Events[Name]) => void) {
    this.#listeners.get(name)?.delete(listener)
  }

  removeAllListeners() {
    this.#listeners.clear()
  }

  /** Calls the listeners before it returns, in the order in which they were added. */
  emit<Name extends keyof Events>(name: Name, payload: Events[Name]) {
    for (const listener of [...(this.#listeners.get(name) ?? [])]) {
      try {
        listener(payload as never)
      } catch (error) {
        if (!this.onListenerError) throw error
        this.onListenerError(error)
      }
    }
  }
}

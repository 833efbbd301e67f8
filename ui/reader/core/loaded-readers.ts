/** A loaded document uses up to 200 MB for its frame and its worker. */
const MAX_LOADED_READERS = 3
/** A user who switches tabs quickly never pauses for `REST_MS`. Without this limit all readers would stay loaded. */
const MAX_READERS_WITHOUT_REST = 6
/** Suspending takes time that the newly shown document needs, and the user may return to a suspended one soon. */
const REST_MS = 1500

interface Suspendable {
  /** Returns false when the reader cannot give up its view yet. */
  suspend(): boolean
}

/** Suspends all readers of the window except the ones shown last, as soon as the user stays on one tab. */
export class LoadedReaders {
  /** Ordered by when they were last shown; the current one is at the end. */
  readonly #readers = new Set<Suspendable>()
  #timer: ReturnType<typeof setTimeout> | undefined

  markShown(reader: Suspendable) {
    this.#readers.delete(reader)
    this.#readers.add(reader)
    if (this.#readers.size <= MAX_READERS_WITHOUT_REST) this.#stopTimer()
    this.#schedule()
  }

  remove(reader: Suspendable) {
    this.#readers.delete(reader)
  }

  #schedule() {
    if (this.#readers.size <= MAX_LOADED_READERS) return
    this.#timer ??= setTimeout(() => this.#suspendOldest(), REST_MS)
  }

  #stopTimer() {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }

  #suspendOldest() {
    this.#timer = undefined
    for (const reader of [...this.#readers].slice(0, -MAX_LOADED_READERS)) {
      if (reader.suspend()) this.#readers.delete(reader)
    }
    this.#schedule()
  }
}

/** A loaded book takes up to 200 MB for its frame and its worker. */
const MAX_LOADED_READERS = 3
/** Who flips through the tabs never rests, and would load them all. */
const MAX_READERS_WITHOUT_REST = 6
/** Suspending would hold up the document that has just been asked for, and one may come back meanwhile. */
const REST_MS = 1500

interface Suspendable {
  /** Returns false when the reader cannot give up its view yet. */
  suspend(): boolean
}

/** Suspends all readers of the window but those that were shown last, as soon as the user stays with one. */
export class LoadedReaders {
  /** The one that was shown last is at the end. */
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

/** A loaded book takes up to 200 MB for its frame and its worker. */
const MAX_LOADED_READERS = 3
/** The document that has just been asked for is drawn first, and who flips through the tabs may come back meanwhile. */
const SUSPEND_DELAY_MS = 3000

interface Suspendable {
  /** Returns false when the reader cannot give up its view yet. */
  suspend(): boolean
}

/** Suspends all readers of the window but those that were shown last. */
export class LoadedReaders {
  /** The one that was shown last is at the end. */
  readonly #readers = new Set<Suspendable>()
  #timer: ReturnType<typeof setTimeout> | undefined

  markShown(reader: Suspendable) {
    this.#readers.delete(reader)
    this.#readers.add(reader)
    this.#schedule()
  }

  remove(reader: Suspendable) {
    this.#readers.delete(reader)
  }

  #schedule() {
    if (this.#readers.size <= MAX_LOADED_READERS) return
    this.#timer ??= setTimeout(() => this.#suspendOldest(), SUSPEND_DELAY_MS)
  }

  #suspendOldest() {
    this.#timer = undefined
    for (const reader of [...this.#readers].slice(0, -MAX_LOADED_READERS)) {
      if (reader.suspend()) this.#readers.delete(reader)
    }
    this.#schedule()
  }
}

const PAUSE_MS = 1000 // Each save may send a whole list.

/** A crash costs no more than this, even while the user types without a pause. */
const MAX_WAIT_MS = 5000

/** Saves typed text once the user pauses, and every few seconds while there is no pause. */
export class DelayedSave {
  #timer: ReturnType<typeof setTimeout> | undefined
  #deadline = 0

  /** `save` must report its own failures, since its result is ignored. */
  constructor(
    private readonly save: () => unknown,
    private readonly pauseMs = PAUSE_MS,
  ) {}

  schedule() {
    const now = Date.now()
    if (this.#timer === undefined) this.#deadline = now + MAX_WAIT_MS
    clearTimeout(this.#timer)
    const wait = Math.min(this.pauseMs, this.#deadline - now)
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      void this.save()
    }, wait)
  }

  /** Saves at once if a save is scheduled. */
  flush() {
    if (this.#timer === undefined) return
    this.cancel()
    void this.save()
  }

  cancel() {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}

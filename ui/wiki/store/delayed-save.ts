const SAVE_DELAY_MS = 2000
/** Who types without a pause shall not lose more than this. */
const MAX_SAVE_DELAY_MS = 10_000

/** Saves what is being typed as soon as the learner pauses. */
export class DelayedSave {
  #timer: ReturnType<typeof setTimeout> | undefined
  #deadline = 0

  constructor(private readonly save: () => Promise<void>) {}

  schedule() {
    const now = Date.now()
    if (this.#timer === undefined) this.#deadline = now + MAX_SAVE_DELAY_MS
    clearTimeout(this.#timer)
    // The list keeps what could not be stored, and says so.
    const save = () => void this.save().catch(() => {})
    this.#timer = setTimeout(save, Math.min(SAVE_DELAY_MS, this.#deadline - now))
  }

  cancel() {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}

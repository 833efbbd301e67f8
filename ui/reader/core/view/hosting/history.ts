import { isEqual } from 'es-toolkit'

/** Places that follow each other within this time, in milliseconds, are steps of one jump. */
export const MIN_TIME_BETWEEN_POINTS = 2000

interface HistoryCallbacks<Place> {
  /** Called when the places to go back or forward to have changed. */
  onUpdate(): void
  onNavigate(place: Place): void
}

/**
 * The history of places in the document. Going back leads to the place where the user last stopped, not to those that
 * they scrolled past.
 */
export class History<Place> {
  readonly #back: Place[] = []
  #forward: Place[] = []
  #current: Place | undefined
  #wasTransient = false
  #lastSaveTime = 0

  constructor(private readonly callbacks: HistoryCallbacks<Place>) {}

  get canNavigateBack() {
    return this.#back.length > 0
  }

  get canNavigateForward() {
    return this.#forward.length > 0
  }

  /** A transient place is one that the user scrolls past. */
  save(place: Place, isTransient = false) {
    if (this.#back.length && isEqual(place, this.#back.at(-1))) return
    if (isTransient && isEqual(place, this.#current)) return // The viewer also reports places when nothing has moved.
    const now = Date.now()
    const isSameStay = isTransient
      ? this.#wasTransient || this.canNavigateForward
      : !this.#wasTransient && now - this.#lastSaveTime < MIN_TIME_BETWEEN_POINTS
    if (!isSameStay) {
      if (this.#current !== undefined) this.#back.push(this.#current)
      this.#forward = []
    }
    this.#current = place
    this.#wasTransient = isTransient
    this.#lastSaveTime = now
    this.callbacks.onUpdate()
  }

  navigateBack() {
    this.#move(this.#back, this.#forward)
  }

  navigateForward() {
    this.#move(this.#forward, this.#back)
  }

  #move(from: Place[], to: Place[]) {
    const place = from.pop()
    if (place === undefined) return
    if (this.#current !== undefined) to.push(this.#current)
    this.#current = place
    this.callbacks.onNavigate(place)
    this.callbacks.onUpdate()
  }
}

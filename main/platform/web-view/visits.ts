import type { ScrollPlace } from './scroll-places'

interface Visit {
  /** The key of the browser's history entry. A document that replaces another one takes over its entry. */
  key: string | undefined
  url: string
  /** Where the user has left the page, if it was scrolled. */
  place?: ScrollPlace
}

/**
 * The history of a web view. The browser's own history covers the whole window, so going back in it could change the
 * application's page or another view.
 */
export class Visits {
  readonly #visits: Visit[]
  #position: number
  /** The place of the next visit in the history, if the user has requested it and not the site. */
  #awaited: 'new place' | number | undefined

  constructor(earlierUrls: string[]) {
    this.#visits = earlierUrls.map((url) => ({ key: undefined, url }))
    this.#position = earlierUrls.length - 1
  }

  /** The addresses up to the current one. */
  get urls(): string[] {
    return this.#visits.slice(0, this.#position + 1).map(({ url }) => url)
  }

  get canGoBack(): boolean {
    return this.#position > 0
  }

  get canGoForward(): boolean {
    return this.#position < this.#visits.length - 1
  }

  /** Call this before opening an address that the user has entered. */
  startNewPlace() {
    this.#awaited = 'new place'
  }

  /** Returns the visit to open for a step back (-1) or forward (1), or for a reload (0), if there is one. */
  step(direction: -1 | 0 | 1): Visit | undefined {
    const position = this.#position + direction
    const visit = this.#visits[position]
    if (visit) this.#awaited = position
    return visit
  }

  /** Call this before the next visit arrives. */
  leave(place: ScrollPlace) {
    const visit = this.#visits[this.#position]
    if (visit) visit.place = place
  }

  arrive(visit: Visit) {
    const awaited =
      this.#awaited ?? (visit.key === this.#visits[this.#position]?.key ? this.#position : 'new place')
    this.#awaited = undefined
    if (awaited === 'new place') {
      this.#position++
      this.#visits.length = this.#position
    } else {
      this.#position = awaited
    }
    this.#visits[this.#position] = visit
  }
}

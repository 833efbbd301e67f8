interface Visit {
  /** The browser's name for a place in its history. A document that replaces another one takes over its place. */
  key: string | undefined
  url: string
}

/**
 * Where a web view has been. The browser's own history is one for the whole window: going back in it might change the
 * application's page, or another view.
 */
export class Visits {
  readonly #visits: Visit[]
  #position: number
  /** Where the next arrival belongs, when we have asked for it and not the site. */
  #awaited: 'new place' | number | undefined

  constructor(earlierUrls: string[]) {
    this.#visits = earlierUrls.map((url) => ({ key: undefined, url }))
    this.#position = earlierUrls.length - 1
  }

  /** Up to the current one. */
  get urls(): string[] {
    return this.#visits.slice(0, this.#position + 1).map(({ url }) => url)
  }

  get canGoBack(): boolean {
    return this.#position > 0
  }

  get canGoForward(): boolean {
    return this.#position < this.#visits.length - 1
  }

  /** To be called before an address is opened that the user has entered. */
  startNewPlace() {
    this.#awaited = 'new place'
  }

  /** The address to open for a step back (-1) or forward (1), or once more (0), if there is one. */
  step(direction: -1 | 0 | 1): string | undefined {
    const position = this.#position + direction
    const visit = this.#visits[position]
    if (visit) this.#awaited = position
    return visit?.url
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

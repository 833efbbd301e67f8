const MARGIN_PX = 800 // so that elements are drawn before the user has scrolled to them

/** Draws costly elements only when their block becomes visible: a note may have thousands of formulas. */
export class BlocksInSight {
  readonly #waiting = new Map<Element, (() => void)[]>()
  readonly #observer = new IntersectionObserver((entries) => this.#draw(entries), {
    scrollMargin: `${MARGIN_PX}px`,
  } as IntersectionObserverInit)

  /** The element need not be in the page yet, but must be inserted right after this call. */
  whenInSight(element: Element, draw: () => void) {
    queueMicrotask(() => {
      const block = element.parentElement
      if (!block) return
      const others = this.#waiting.get(block)
      this.#waiting.set(block, [...(others ?? []), draw])
      if (!others) this.#observer.observe(block)
    })
  }

  dispose() {
    this.#observer.disconnect()
    this.#waiting.clear()
  }

  #draw(entries: IntersectionObserverEntry[]) {
    for (const { target: block, isIntersecting } of entries) {
      if (!isIntersecting) continue
      this.#observer.unobserve(block)
      for (const draw of this.#waiting.get(block) ?? []) draw()
      this.#waiting.delete(block)
    }
  }
}

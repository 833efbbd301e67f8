// To hand a long list over takes longer than a frame. So the screen answers first, and the list follows.

/** A window that is out of sight draws nothing. */
const LONGEST_WAIT_MS = 100

export class AfterPaint {
  #wait: Promise<void> | undefined
  #end = () => {}

  /** Resolves when what has changed is on the screen. */
  next(): Promise<void> {
    // Outside a browser there is no screen to wait for.
    if (!globalThis.requestAnimationFrame) return Promise.resolve()
    this.#wait ??= new Promise<void>((resolve) => {
      const timeout = setTimeout(resolve, LONGEST_WAIT_MS)
      const frame = requestAnimationFrame(() => setTimeout(resolve)) // the frame is drawn when its callbacks are done
      this.#end = () => {
        clearTimeout(timeout)
        cancelAnimationFrame(frame)
        resolve()
      }
    }).finally(() => {
      this.#wait = undefined
    })
    return this.#wait
  }

  /** For a window that closes: there will be no next frame. */
  skip() {
    this.#end()
  }
}

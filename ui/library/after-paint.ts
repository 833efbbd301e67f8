// Sending a long list to the host takes longer than a frame. So the window first paints the change and then sends it.

/** A hidden window gets no animation frames, so the wait ends after this time. */
const MAX_WAIT_MS = 100

export class AfterPaint {
  #wait: Promise<void> | undefined
  #end = () => {}

  /** Resolves when the current changes have been painted. */
  next(): Promise<void> {
    // Outside a browser there is no screen to wait for.
    if (!globalThis.requestAnimationFrame) return Promise.resolve()
    this.#wait ??= new Promise<void>((resolve) => {
      const timeout = setTimeout(resolve, MAX_WAIT_MS)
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

  /** Ends a running wait at once, because a closing window paints no further frame. */
  skip() {
    this.#end()
  }
}

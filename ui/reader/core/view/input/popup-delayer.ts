const OPEN_DELAY_MS = 100
const CLOSE_DELAY_MS = 500

/**
 * Delays opening and closing the popups of links, so that they do not flicker, and stay open while the pointer moves
 * onto them.
 *
 * The pages are in a frame of their own. If the pointer moves in this window, it has left the pages, perhaps for the
 * popup.
 */
export class PopupDelayer {
  #isOpen: boolean
  #isOutside = false
  #opening: { target: unknown; timer: number } | undefined
  #closing: number | undefined
  readonly #onWindowMove = () => {
    this.#isOutside = true
  }

  constructor({ open }: { open: boolean }) {
    this.#isOpen = open
    window.addEventListener('pointermove', this.#onWindowMove, { passive: true })
  }

  setOpen(isOpen: boolean) {
    this.#isOpen = isOpen
  }

  open(target: unknown, show: () => void) {
    this.#isOutside = false
    this.#stopClosing()
    if (this.#opening?.target === target) return
    this.#stopOpening()
    const timer = window.setTimeout(() => {
      this.#opening = undefined
      if (!this.#isOutside) show()
      this.#stopClosing()
    }, OPEN_DELAY_MS)
    this.#opening = { target, timer }
  }

  close(hide: () => void) {
    this.#isOutside = false
    this.#stopOpening()
    if (!this.#isOpen || this.#closing !== undefined) return
    this.#closing = window.setTimeout(() => {
      this.#closing = undefined
      if (!this.#isOutside) hide()
    }, CLOSE_DELAY_MS)
  }

  destroy() {
    window.removeEventListener('pointermove', this.#onWindowMove)
    this.#stopOpening()
    this.#stopClosing()
  }

  #stopOpening() {
    clearTimeout(this.#opening?.timer)
    this.#opening = undefined
  }

  #stopClosing() {
    clearTimeout(this.#closing)
    this.#closing = undefined
  }
}

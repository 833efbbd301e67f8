const OPEN_DELAY_MS = 100
const CLOSE_DELAY_MS = 500

/**
 * Opens and closes the popups of links a little later than the pointer comes and goes, so that they neither flicker nor
 * vanish while it travels onto them.
 *
 * The pages lie in a frame of their own. So a pointer that moves in this window has left them, perhaps for the popup.
 */
export class PopupDelayer {
  #isOpen: boolean
  #isOutside = false
  #opening: { target: unknown; timer: number } | undefined
  #closing: number | undefined
  readonly #noteMove = () => {
    this.#isOutside = true
  }

  constructor({ open }: { open: boolean }) {
    this.#isOpen = open
    window.addEventListener('pointermove', this.#noteMove, { passive: true })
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
    window.removeEventListener('pointermove', this.#noteMove)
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

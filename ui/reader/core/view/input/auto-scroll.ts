/**
 * Turns mouse moves near the edges of a container into a velocity for each axis, which a loop of
 * animation frames applies until both are zero. Moves count only after `enable`, and releasing the
 * button disables it again, so every drag has to enable it anew.
 */
const MARGIN = 25 // pixels within the edge, where scrolling begins
const SENSITIVITY = 3 // pixels a second for each pixel beyond
const MAX_VELOCITY = 500 // pixels a second

/** Scrolls while the pressed pointer is near or beyond an edge. */
export class AutoScroll {
  #velocity: [number, number] = [0, 0]
  /** Fractions of pixels that are left from the last frame. */
  #rest: [number, number] = [0, 0]
  #isEnabled = false
  /**
   * Null while no frame is requested, which keeps further moves from starting a second loop.
   */
  #frame: number | null = null
  #lastTime = 0
  readonly #window: Window

  constructor(private readonly container: HTMLElement) {
    this.#window = container.ownerDocument.defaultView as Window
    this.#window.addEventListener('mousemove', this.#onMove, { passive: true })
    this.#window.addEventListener('mouseup', this.disable)
  }

  enable() {
    this.#isEnabled = true
  }

  readonly disable = () => {
    this.#isEnabled = false
    this.#velocity = [0, 0]
  }

  dispose() {
    this.disable()
    this.#window.removeEventListener('mousemove', this.#onMove)
    this.#window.removeEventListener('mouseup', this.disable)
  }

  readonly #onMove = ({ buttons, clientX, clientY }: MouseEvent) => {
    // Exactly the main button must be down. This also notices a release that sent no `mouseup`
    // here.
    if (buttons !== 1) return this.disable()
    if (!this.#isEnabled) return
    const { left, top, right, bottom } = this.container.getBoundingClientRect()
    this.#velocity = [velocityAt(clientX, left, right), velocityAt(clientY, top, bottom)]
    if (this.#velocity.some(Boolean) && this.#frame === null) {
      // Keeps the idle time before this move out of the first distance.
      this.#lastTime = performance.now()
      this.#frame = this.#window.requestAnimationFrame(this.#scroll)
    }
  }

  readonly #scroll = () => {
    this.#frame = null
    if (!this.#velocity.some(Boolean)) return
    const now = performance.now()
    const seconds = (now - this.#lastTime) / 1000
    this.#lastTime = now
    const [x, y] = this.#velocity.map((velocity, axis) => {
      const distance = (this.#rest[axis] as number) + velocity * seconds
      // Rounding down works in both directions: -0.3 scrolls by -1 and leaves 0.7, and the next
      // -0.3 scrolls by 0 and leaves 0.4.
      this.#rest[axis] = distance - Math.floor(distance)
      return Math.floor(distance)
    })
    this.container.scrollBy({ left: x, top: y, behavior: 'instant' })
    this.#frame = this.#window.requestAnimationFrame(this.#scroll)
  }
}

function velocityAt(pointer: number, start: number, end: number): number {
  const before = start + MARGIN - pointer
  const after = pointer - (end - MARGIN)
  // With the pointer 10 pixels inside the start, this is 15 × 3 = 45 pixels a second backwards.
  if (before > 0) return -Math.min(before * SENSITIVITY, MAX_VELOCITY)
  return after > 0 ? Math.min(after * SENSITIVITY, MAX_VELOCITY) : 0
}

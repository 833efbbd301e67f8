/** Scrolls when the user drags the pages. */
export class HandTool {
  constructor(private readonly container: HTMLElement) {
    container.addEventListener('pointerdown', (event) => this.#grab(event))
  }

  get isActive() {
    // The class on the container is the only record of the state, so there is no field to keep in
    // step.
    return this.container.classList.contains('grab')
  }

  set isActive(isActive: boolean) {
    this.container.classList.toggle('grab', isActive)
  }

  #grab(press: PointerEvent) {
    if (!this.isActive || press.button !== 0) return
    press.preventDefault() // Otherwise text would be selected.
    const { container } = this
    // Offsets are measured from the press, not from the last move: pressed at x = 300 with
    // `scrollLeft` 50, a pointer at 280 scrolls to 70.
    const { scrollLeft, scrollTop } = container
    const drag = (event: PointerEvent) =>
      container.scrollTo({
        left: scrollLeft - (event.clientX - press.clientX),
        top: scrollTop - (event.clientY - press.clientY),
        behavior: 'instant',
      })
    // With the capture, moves outside the container still arrive, and losing it on release ends
    // the drag.
    container.setPointerCapture(press.pointerId)
    container.addEventListener('pointermove', drag)
    container.addEventListener(
      'lostpointercapture',
      () => container.removeEventListener('pointermove', drag),
      {
        once: true,
      },
    )
  }
}

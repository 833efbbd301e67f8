/** In pixels from the top left corner of the window. */
export interface Point {
  top: number
  left: number
}

const GAP_PX = 4

/** Returns the place for a box that opens below a button. */
export function belowCorner(element: Element): Point {
  const { bottom, left } = element.getBoundingClientRect()
  return { top: bottom + GAP_PX, left }
}

/** Returns the place for a box that covers the element. */
export function cornerOf(element: Element): Point {
  const { top, left } = element.getBoundingClientRect()
  return { top, left }
}

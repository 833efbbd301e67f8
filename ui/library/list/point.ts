/** Pixels from the window's corner. */
export interface Point {
  top: number
  left: number
}

const GAP_PX = 4

/** Where a box opens that belongs to a button. */
export function belowCorner(element: Element): Point {
  const { bottom, left } = element.getBoundingClientRect()
  return { top: bottom + GAP_PX, left }
}

/** Where a box opens that stands in for what lies there. */
export function cornerOf(element: Element): Point {
  const { top, left } = element.getBoundingClientRect()
  return { top, left }
}

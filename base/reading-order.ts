export interface Point {
  x: number
  y: number
}

/** Four corners, clockwise from the top left one. */
export type Box = [Point, Point, Point, Point]

type Edge = 'left' | 'right' | 'top' | 'bottom'
type Area = Record<Edge | 'height', number> & { box: Box }

/** Fewer boxes side by side are pieces of the same line. */
const MIN_COLUMN_LINES = 3
/** As a multiple of the line's height. Shorter lines are cells of a table, which people read row by row. */
const MIN_COLUMN_WIDTH = 8

/** Sorts the lines column by column, each from top to bottom. Vertical lines are sorted from right to left. */
export function inReadingOrder(boxes: Box[]): Box[] {
  const isTurned = boxes.filter(isVertical).length > boxes.length / 2
  return read(boxes.map((box) => toArea(box, isTurned ? turn(box) : box))).map(({ box }) => box)
}

export function isVertical([topLeft, topRight, , bottomLeft]: Box) {
  return distance(topLeft, bottomLeft) > 1.5 * distance(topLeft, topRight)
}

export function distance(a: Point, b: Point) {
  return Math.hypot(a.x - b.x, a.y - b.y)
}

/** Turns the box with its page to the left, so that vertical lines become horizontal ones below each other. */
function turn([topLeft, ...others]: Box) {
  return [...others, topLeft].map(({ x, y }) => ({ x: y, y: -x })) as Box
}

function toArea(box: Box, [topLeft, topRight, bottomRight, bottomLeft]: Box): Area {
  const middle = (topLeft.y + bottomRight.y) / 2
  const height = bottomLeft.y - topLeft.y
  return {
    box,
    left: Math.min(topLeft.x, bottomLeft.x),
    right: Math.max(topRight.x, bottomRight.x),
    // On a skewed page, or with little space between the lines, the boxes of the lines overlap.
    top: middle - height / 4,
    bottom: middle + height / 4,
    height,
  }
}

function read(areas: Area[]): Area[] {
  const sides = cut(areas, 'left', 'right')
  const parts = sides?.every(isColumn) ? sides : (cut(areas, 'top', 'bottom') ?? sides)
  return parts ? parts.flatMap(read) : areas.toSorted((a, b) => a.top - b.top)
}

/** Splits the areas in two at the widest gap. Returns undefined when there is none. */
function cut(areas: Area[], start: Edge, end: Edge) {
  const sorted = areas.toSorted((a, b) => a[start] - b[start])
  let reached = sorted[0]?.[end] ?? 0
  let widest = 0
  let place = 0
  for (const [index, area] of sorted.entries()) {
    if (area[start] - reached > widest) {
      widest = area[start] - reached
      place = index
    }
    reached = Math.max(reached, area[end])
  }
  return place ? [sorted.slice(0, place), sorted.slice(place)] : undefined
}

function isColumn(areas: Area[]) {
  const ratios = areas.map(({ left, right, height }) => (right - left) / height).sort((a, b) => a - b)
  return areas.length >= MIN_COLUMN_LINES && (ratios[areas.length >> 1] ?? 0) >= MIN_COLUMN_WIDTH
}

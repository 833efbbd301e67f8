// Tells the shape of a path, which pdf.js gives as a list of steps with their numbers.
import { areaOf, type Box, boxAround, extend, heightOf, widthOf } from '../box'

/** The codes of pdf.js for the steps of a path, and how many numbers follow each. */
export const PATH_STEPS = { moveTo: 0, lineTo: 1, closePath: 4 }
export const PATH_STEP_LENGTHS = [2, 2, 6, 4, 0]

/** The share of its box that a rectangle with rounded or folded corners covers at least. */
const MIN_PANEL_COVER = 0.9

/** Returns the box of each piece of a path that has only level and upright strokes; undefined for any other path. */
export function straightParts(steps: Float32Array): Box[] | undefined {
  const parts: Box[] = []
  let [lastX, lastY] = [0, 0]
  for (let at = 0; at < steps.length; at += 1 + (PATH_STEP_LENGTHS[steps[at] ?? 0] ?? 0)) {
    const [step, x = 0, y = 0] = [steps[at], steps[at + 1], steps[at + 2]]
    if (step === PATH_STEPS.closePath) continue
    const part = parts.at(-1)
    if (step === PATH_STEPS.moveTo || !part) {
      parts.push({ left: x, top: y, right: x, bottom: y })
    } else if (step === PATH_STEPS.lineTo && Math.min(Math.abs(x - lastX), Math.abs(y - lastY)) < 0.01) {
      extend(part, { left: x, top: y, right: x, bottom: y })
    } else {
      return undefined
    }
    ;[lastX, lastY] = [x, y]
  }
  return parts.filter((part) => widthOf(part) || heightOf(part))
}

/** Tells whether a path is one piece that covers nearly all of its box, as a panel with rounded corners does. */
export function fillsItsBox(steps: Float32Array): boolean {
  const ends: Box[] = []
  let [doubledArea, lastX, lastY] = [0, 0, 0]
  for (let at = 0; at < steps.length; ) {
    const length = PATH_STEP_LENGTHS[steps[at] ?? 0] ?? 0
    if (steps[at] === PATH_STEPS.moveTo && ends.length) return false
    at += 1 + length
    if (!length) continue
    const [x = 0, y = 0] = steps.slice(at - 2, at)
    if (ends.length) doubledArea += lastX * y - x * lastY
    ends.push({ left: x, top: y, right: x, bottom: y })
    ;[lastX, lastY] = [x, y]
  }
  const [first] = ends
  if (!first) return false
  doubledArea += lastX * first.top - first.left * lastY
  return Math.abs(doubledArea) / 2 > areaOf(boxAround(ends)) * MIN_PANEL_COVER
}

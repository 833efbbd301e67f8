// Finds authors who stand side by side below a title, each above their own institute.
import { sortBy } from 'es-toolkit'
import { centerX } from '../box'
import type { Segment } from '../model'
import { segmentsInFileOrder } from './segments'

const MAX_LINES = 6
const MAX_PITCH_EM = 1.7

/**
 * Returns the lines of each author. Wide institutes leave no gutter between them, so the order in the file tells authors
 * apart: each line is centred below the one before it, until the next author begins at the height of the first.
 */
export function findAuthors(segments: readonly Segment[]): Segment[][] {
  const glyphs = sortBy(
    segments.flatMap((segment) => segment.glyphs),
    ['order'],
  )
  const stacks: Segment[][] = []
  for (const line of segmentsInFileOrder(glyphs)) {
    const last = stacks.at(-1)
    if (last && isCenteredBelow(last.at(-1) as Segment, line)) last.push(line)
    else stacks.push([line])
  }
  const isAuthor = (stack?: Segment[]) => stack && stack.length > 1 && stack.length <= MAX_LINES
  return stacks.filter((stack, at) => {
    const beside = [stacks[at - 1], stacks[at + 1]].filter(isAuthor)
    return isAuthor(stack) && beside.some((other) => other?.[0]?.baseline === stack[0]?.baseline)
  })
}

function isCenteredBelow(above: Segment, line: Segment): boolean {
  const pitchEm = (line.baseline - above.baseline) / above.size
  const isCentered = Math.abs(centerX(above) - centerX(line)) < above.size * 0.1
  return isCentered && pitchEm > 0.7 && pitchEm < MAX_PITCH_EM
}

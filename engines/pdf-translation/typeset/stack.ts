// Spreads the paragraphs of a flow over its height, as near to their sources as their lengths allow.
import { sumBy } from 'es-toolkit'

export interface StackItem {
  /** The first baseline of the source. */
  source: number
  /** Set for a heading. It keeps its place in the source unless the text around it is too long or too short. */
  isAnchor: boolean
  /** From its first to its last baseline. */
  extent: number
  /** From the last baseline above it to its first. */
  gap: { least: number; natural: number; most: number }
}

export interface StackedItem {
  firstBaseline: number
  /** The factor by which the distance of its lines changes. */
  stretch: number
}

/** The share by which line distances may differ without being noticed. */
const LINE_TOLERANCE = 0.022

interface Span {
  least: number
  natural: number
  most: number
}

/**
 * The first item begins at `top`. The last one ends at `wantedEnd` if its lines may be spread so far, and never below
 * `foot`. Returns undefined when they don't fit.
 */
export function stack(
  items: readonly StackItem[],
  { top, wantedEnd, foot }: { top: number; wantedEnd: number; foot: number },
): StackedItem[] | undefined {
  const starts = [0, ...items.flatMap(({ isAnchor }, at) => (isAnchor && at ? at : []))]
  const groups = starts.map((start, at) => items.slice(start, starts[at + 1]))
  const spans = groups.map((group, at) => spanOf(group, groups[at + 1]?.[0]))
  const wanted = groups.map((_, at) => groups[at + 1]?.[0]?.source ?? wantedEnd)

  const ends: number[] = []
  for (const [at, { least, most }] of spans.entries()) {
    const start = ends.at(-1) ?? top
    ends.push(Math.min(Math.max(wanted[at] as number, start + least), start + most))
  }
  let limit = foot
  for (let at = spans.length - 1; at >= 0; at--) {
    ends[at] = Math.min(ends[at] as number, limit)
    limit = (ends[at] as number) - (spans[at] as Span).least
  }
  if (limit < top - 0.01) return undefined
  return groups.flatMap((group, at) =>
    spread(group, ends[at - 1] ?? top, ends[at] as number, spans[at] as Span),
  )
}

/** Returns the height from the first baseline of a group to that of the next one, or to its own last baseline. */
function spanOf(group: readonly StackItem[], next: StackItem | undefined): Span {
  const gaps = [...group.slice(1), ...(next ? [next] : [])].map(({ gap }) => gap)
  const extent = sumBy(group, (item) => item.extent)
  return {
    least: extent * (1 - LINE_TOLERANCE) + sumBy(gaps, ({ least }) => least),
    natural: extent + sumBy(gaps, ({ natural }) => natural),
    most: extent * (1 + LINE_TOLERANCE) + sumBy(gaps, ({ most }) => most),
  }
}

/** The distance of the lines changes first, within its tolerance. The white space takes up the rest. */
function spread(group: readonly StackItem[], start: number, end: number, span: Span): StackedItem[] {
  const missing = end - start - span.natural
  const extent = sumBy(group, (item) => item.extent)
  const byLines = Math.min(Math.abs(missing), extent * LINE_TOLERANCE) * Math.sign(missing)
  const room = (missing < 0 ? span.natural - span.least : span.most - span.natural) - extent * LINE_TOLERANCE
  const share = room > 0 ? Math.min(1, Math.abs(missing - byLines) / room) : 0
  let baseline = start
  return group.map((item, at) => {
    const { least, natural, most } = item.gap
    if (at) baseline += natural + ((missing < 0 ? least : most) - natural) * share
    const firstBaseline = baseline
    baseline += item.extent + (extent && (byLines * item.extent) / extent)
    return { firstBaseline, stretch: 1 + (extent && byLines / extent) }
  })
}

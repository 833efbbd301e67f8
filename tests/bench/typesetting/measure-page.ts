// Judges a translated page by its glyphs, beside those of its source.
import {
  type Box,
  boxAround,
  heightOf,
  intersect,
  overlapX,
  widthOf,
} from '../../../engines/common/pages/box'
import { findSegments, isProse } from '../../../engines/common/pages/layout/segments'
import type { Glyph, PageContent, Segment } from '../../../engines/common/pages/model'
import { median, mostCommon, roundTo, shareOf } from '../../../engines/common/pages/statistics'

export interface PageMeasures {
  /** The size of the body text, as a share of its source's. */
  sizeRatio: number
  /** The share of lines whose size differs from the usual one, less the same share in the source. */
  unevenSizes: number
  /** The same for the distances of lines. */
  unevenPitches: number
  /** The number of new characters that overlap others. */
  overlaps: number
  /** By how many lines the largest gap in a column exceeds that of the source. */
  extraGapLines: number
  letters: number
}

const SIZE_TOLERANCE = 0.02
const PITCH_TOLERANCE = 0.05
/** Captions and notes are smaller than the body, headings larger. */
const BODY_TOLERANCE = 0.12
const CELL_PT = 8

/** The fonts that the engine embeds; no paper here uses them itself. */
const isNew = ({ source }: Glyph) => /Liberation|Noto|DejaVu/.test(source?.run.fontName ?? '')

export function measurePage(source: PageContent, translated: PageContent): PageMeasures {
  const fresh = translated.glyphs.filter(isNew)
  const [sourceBody, body] = [bodyOf(source.glyphs), bodyOf(fresh)]
  const [pitches, sourcePitches] = [pitchesOf(body.lines), pitchesOf(sourceBody.lines)]
  const pitch = median(pitches)
  const sizesOf = ({ lines }: typeof body) => lines.map(({ size }) => size)
  return {
    sizeRatio: body.size / sourceBody.size,
    unevenSizes: Math.max(
      0,
      unevenShare(sizesOf(body), body.size, SIZE_TOLERANCE) -
        unevenShare(sizesOf(sourceBody), sourceBody.size, SIZE_TOLERANCE),
    ),
    unevenPitches: Math.max(
      0,
      unevenShare(pitches, pitch, PITCH_TOLERANCE) -
        unevenShare(sourcePitches, median(sourcePitches), PITCH_TOLERANCE),
    ),
    overlaps: countOverlaps(fresh, translated.glyphs),
    extraGapLines: extraGap(source, translated, body.lines) / (pitch || 12),
    letters: fresh.reduce((sum, { text }) => sum + (text.match(/\p{L}/gu)?.length ?? 0), 0),
  }
}

const unevenShare = (values: readonly number[], usual: number, tolerance: number) =>
  shareOf(values, (value) => Math.abs(value / usual - 1) > tolerance)

function bodyOf(glyphs: Glyph[]): { size: number; lines: Segment[] } {
  const prose = findSegments(glyphs.filter(({ direction }) => direction === 'upright')).filter(isProse)
  const letters = prose.flatMap((segment) => segment.glyphs)
  const size = mostCommon(letters, (glyph) => roundTo(glyph.size, 0.01)) ?? 0
  return { size, lines: prose.filter((line) => Math.abs(line.size / size - 1) < BODY_TOLERANCE) }
}

/** The distances of lines that follow each other in a paragraph. */
function pitchesOf(lines: readonly Segment[]): number[] {
  const distances = lines.flatMap((line) => {
    const below = lines.filter(
      (other) => other.baseline > line.baseline + 1 && overlapX(line, other) > widthOf(other) * 0.5,
    )
    return below.length ? Math.min(...below.map(({ baseline }) => baseline)) - line.baseline : []
  })
  const usual = median(distances)
  return distances.filter((distance) => distance < usual * 1.2)
}

const coreOf = ({ left, right, baseline, size }: Glyph): Box => ({
  left: left + (right - left) * 0.2,
  right: right - (right - left) * 0.2,
  top: baseline - size * 0.55,
  bottom: baseline - size * 0.05,
})

function countOverlaps(fresh: readonly Glyph[], all: readonly Glyph[]): number {
  const cells = new Map<string, Glyph[]>()
  const keyOf = (x: number, y: number) => `${Math.floor(x / CELL_PT)} ${Math.floor(y / CELL_PT)}`
  for (const glyph of all) {
    const key = keyOf(glyph.left, glyph.baseline)
    cells.set(key, [...(cells.get(key) ?? []), glyph])
  }
  return fresh.filter((glyph) => {
    const core = coreOf(glyph)
    const near = [-1, 0, 1].flatMap((x) =>
      [-1, 0, 1].flatMap(
        (y) => cells.get(keyOf(glyph.left + x * CELL_PT, glyph.baseline + y * CELL_PT)) ?? [],
      ),
    )
    return near.some((other) => {
      const shared = intersect(core, coreOf(other))
      return other !== glyph && widthOf(shared) > 0.3 && heightOf(shared) > 0.3
    })
  }).length
}

/** Returns by how much the white space below a line exceeds that of the source, for the worst line. */
function extraGap(source: PageContent, translated: PageContent, lines: readonly Segment[]): number {
  const gaps = lines.map((line) => {
    const inColumn = (box: Box) => overlapX(box, line) > 1
    const below = inkOf(translated).filter((box) => inColumn(box) && box.top > line.bottom - 2)
    const end = Math.min(...below.map(({ top }) => top))
    if (!Number.isFinite(end)) return 0
    const within = inkOf(source).filter((box) => inColumn(box) && box.bottom > line.bottom && box.top < end)
    return within.length ? end - line.bottom - largestGap(within, line.bottom, end) : 0
  })
  return Math.max(0, ...gaps)
}

function largestGap(boxes: Box[], from: number, to: number): number {
  let [largest, reached] = [0, from]
  for (const { top, bottom } of boxes.sort((a, b) => a.top - b.top)) {
    largest = Math.max(largest, top - reached)
    reached = Math.max(reached, bottom)
  }
  return Math.max(largest, to - reached)
}

const inks = new WeakMap<PageContent, Box[]>()

function inkOf(page: PageContent): Box[] {
  const known = inks.get(page)
  if (known) return known
  const lines = findSegments(page.glyphs.filter(({ direction }) => direction === 'upright'))
  const ink = [...lines, ...page.shapes].map((box) => boxAround([box]))
  inks.set(page, ink)
  return ink
}

// A cut is a piece of the source page, like a formula or a bullet, that is drawn again at another place. It keeps the
// page's own glyphs, so it stays sharp and searchable and has no background.
import type { PDFObject } from '@cantoo/pdf-lib'
import { minBy } from 'es-toolkit'
import { transform } from '../../../base/pdf/geometry'
import type { Matrix } from '../../../base/pdf/types'
import {
  type Box,
  boxAround,
  centerX,
  centerY,
  contains,
  grow,
  heightOf,
  holdsCenterOf,
  widthOf,
} from '../../common/pages/box'
import type { DrawnGlyph, Frame, Glyph } from '../../common/pages/model'
import { writeNumbers } from './content-stream'
import type { RemovedGlyph } from './text-remover'

export interface Cut {
  /** Its left edge in the source. */
  left: number
  width: number
  /** Operators for each glyph. Their origin is the left end of the baseline, and y runs downwards. */
  glyphs: { font: PDFObject; size: number; operators: string; left: number }[]
  rules: string
}

export interface PlacedCut {
  cut: Cut
  x: number
  baseline: number
  scale: number
}

const MIN_RULE_THICKNESS_PT = 0.4
const MAX_RULE_OVERHANG_EM = 0.15

/** Tells whether a rule belongs to a line or a formula, as an underline and the bar of a fraction do. */
export const holdsRule = (text: Box & { size: number }, rule: Box) =>
  contains(grow(text, text.size * MAX_RULE_OVERHANG_EM), rule)

/** Returns undefined when a glyph can't be drawn again. `rules` are candidates for the bars of fractions and roots. */
export function makeCut(
  glyphs: readonly Glyph[],
  baseline: number,
  page: { frame: Frame; rules: readonly Box[]; removed: WeakMap<DrawnGlyph, RemovedGlyph> },
): Cut | undefined {
  const around = boxAround(glyphs)
  const rules = page.rules.filter(
    (rule) => holdsCenterOf(grow(around, 1), rule) && widthOf(rule) < widthOf(around) + 4,
  )
  const box = boxAround([around, ...rules])
  const toCut = transform([1, 0, 0, 1, -box.left, -baseline], page.frame.matrix)
  const drawn = glyphs.flatMap(({ source, color, left }) => {
    const { font, hexCode } = (source && page.removed.get(source)) ?? {}
    if (!source || !font || source.run.isInvisible) return []
    const [a, b, c, d, x, y] = transform(toCut, source.matrix)
    // Viewers find blanks by the font size, so it must not be left to the matrix.
    const size = Math.hypot(c, d)
    const matrix = writeNumbers([a / size, b / size, c / size, d / size, x, y])
    return {
      font,
      size,
      left: left - box.left,
      operators: `${fillColor(color)} ${matrix} Tm <${hexCode}> Tj`,
    }
  })
  if (!glyphs.length || drawn.length < glyphs.length) return undefined
  const bars = rules.map((rule) => {
    const thickness = Math.max(heightOf(rule), MIN_RULE_THICKNESS_PT)
    const nearest = minBy(glyphs, (glyph) =>
      Math.hypot(centerX(glyph) - centerX(rule), centerY(glyph) - centerY(rule)),
    ) as Glyph
    return `${fillColor(nearest.color)} ${writeNumbers([rule.left - box.left, centerY(rule) - thickness / 2 - baseline, widthOf(rule), thickness])} re f`
  })
  return { left: box.left, width: widthOf(box), glyphs: drawn, rules: bars.join(' ') }
}

/** Returns operators in the coordinates of the page's frame. */
export function drawCut(
  { cut, x, baseline, scale }: PlacedCut,
  nameFont: (font: PDFObject) => string,
): string {
  const placement: Matrix = [scale, 0, 0, scale, x, baseline]
  const glyphs = cut.glyphs.map(
    ({ font, size, operators }) => `${nameFont(font)} ${writeNumbers([size])} Tf ${operators}`,
  )
  return `q ${writeNumbers(placement)} cm BT ${glyphs.join('\n')} ET ${cut.rules} Q`
}

const fillColor = (hex: string) =>
  `${writeNumbers([1, 3, 5].map((at) => (Number.parseInt(hex.slice(at, at + 2), 16) || 0) / 255))} rg`

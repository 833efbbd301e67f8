// The glyphs and shapes of a page, brought into its upright frame.
import { groupBy } from 'es-toolkit'
import type { PDFPageProxy } from 'pdfjs-host/legacy/build/pdf.mjs'
import { applyTransform, normalizeDegrees, transform } from '../../../../base/pdf/geometry'
import type { Matrix, Rect } from '../../../../base/pdf/types'
import { toWrittenText } from '../../../../base/written-text'
import { areaOf, type Box, holdsCenterOf, transformBox } from '../box'
import type { DrawnGlyph, Font, Frame, Glyph, PageContent, Shape } from '../model'
import { mostCommon, shareOf } from '../statistics'
import { describeFont, emOf, PLAIN_FONT } from './fonts'
import { readOperators, type SignFonts } from './operators'

/**
 * Together with `DESCENT_EM` this makes 1, so an upright glyph's box is as tall as its size: at
 * size 10 and baseline 100 it reaches from 92.2 to 102.2.
 */
export const ASCENT_EM = 0.78
export const DESCENT_EM = 0.22

const MAX_SLANT_DEGREES = 5
const BLANK = /^\s+$/
/** LaTeX draws the round corners of frames with these fonts. */
const CIRCLE_FONT = /^(?:[A-Z]{6}\+)?L?CIRCLEW?10?$/i
/** Treats vertical writing as a line that runs downwards, with its glyphs centred on it. */
const VERTICAL_TO_LINE: Matrix = [0, -1, 1, 0, DESCENT_EM - 0.5, 0]

export async function readPageContent(page: PDFPageProxy): Promise<PageContent> {
  const { runs, shapes, signFonts } = await readOperators(page)
  page.cleanup()
  const drawn = runs.flatMap(({ parts }) => parts.filter((part) => typeof part !== 'number'))
  // Each glyph votes with the angle of its line, rounded to a quarter turn, so 88° counts as 90.
  // The winner turns most of the text upright; a page without glyphs keeps its own rotation.
  const textRotation = mostCommon(drawn, (glyph) => normalizeDegrees(Math.round(angleOf(glyph) / 90) * 90))
  const frame = frameOf(page, textRotation ?? page.rotate)
  // Invisible glyphs are kept only when they are more than half of all. On other pages they would
  // double or contradict what is printed.
  const isScan = shareOf(drawn, ({ run }) => run.isInvisible) > 0.5
  const shown = drawn.filter(
    (glyph) =>
      (isScan || !glyph.run.isInvisible) && !isClipped(glyph) && !CIRCLE_FONT.test(glyph.run.fontName),
  )
  return {
    index: page.pageNumber - 1,
    frame,
    glyphs: placeGlyphs(shown, frame, isScan ? undefined : signFonts),
    runs,
    shapes: placeShapes(shapes, frame),
    isScan,
  }
}

export const boxOfFrame = ({ width, height }: Frame): Box => ({
  left: 0,
  top: 0,
  right: width,
  bottom: height,
})

/**
 * `rotation` replaces the page's own rotation instead of adding to it, so callers pass the full
 * angle.
 */
export function frameOf(page: PDFPageProxy, rotation: number): Frame {
  const { width, height, transform: matrix } = page.getViewport({ scale: 1 / page.userUnit, rotation })
  return { width, height, rotation, matrix: matrix as Matrix, view: page.view as Rect }
}

/** A figure that was cut out of another page still contains the text around it, but doesn't show it. */
function isClipped({ matrix, width, run: { clip } }: DrawnGlyph): boolean {
  // Tests one point inside the glyph, half its width along and equally high, with a tolerance of 1
  // unit. `Math.abs` keeps the point above the baseline when the width is negative.
  const [x, y] = applyTransform([width / 2, Math.abs(width) / 2], matrix)
  return x < clip.left - 1 || x > clip.right + 1 || y < clip.top - 1 || y > clip.bottom + 1
}

const lineMatrixOf = ({ matrix, run }: DrawnGlyph) =>
  run.isVertical ? transform(matrix, VERTICAL_TO_LINE) : matrix

function angleOf(glyph: DrawnGlyph): number {
  const [a, b] = lineMatrixOf(glyph)
  return (Math.atan2(b, a) * 180) / Math.PI
}

/** Without `signFonts` the text is the invisible layer of a scan, whose font says nothing about the print. */
function placeGlyphs(drawn: DrawnGlyph[], frame: Frame, signFonts?: SignFonts): Glyph[] {
  // Fonts are described from all their glyphs together, so this pass has to finish before any
  // glyph is placed.
  const faces = new Map<string, { font: Font; em: number }>()
  for (const [id, glyphs] of Object.entries(groupBy(drawn, ({ run }) => run.fontId))) {
    const fontName = glyphs[0]?.run.fontName ?? ''
    const font = signFonts ? describeFont(fontName, glyphs) : PLAIN_FONT
    faces.set(id, { font: signFonts?.has(id) ? { ...font, isMath: true } : font, em: emOf(fontName, glyphs) })
  }
  const page = boxOfFrame(frame)
  const glyphs: Glyph[] = []
  // Blanks yield no glyph, but they leave this flag for the next one and use up an `order`, so the
  // numbers can have gaps.
  let followsBlank = false
  for (const [order, source] of drawn.entries()) {
    const text = signFonts?.get(source.run.fontId)?.get(source.text) ?? source.text
    const isBlank = BLANK.test(text)
    const { font = PLAIN_FONT, em = 1 } = faces.get(source.run.fontId) ?? {}
    const glyph = isBlank ? undefined : placeGlyph(source, frame, { text, font, em, order, followsBlank })
    // The size is NaN if the matrix has no horizontal extent, and the comparison drops that too.
    if (glyph && glyph.size > 0 && holdsCenterOf(page, glyph)) glyphs.push(glyph)
    followsBlank = isBlank
  }
  return glyphs
}

function placeGlyph(
  source: DrawnGlyph,
  frame: Frame,
  {
    text,
    font,
    em,
    order,
    followsBlank,
  }: Pick<Glyph, 'text' | 'font' | 'order' | 'followsBlank'> & {
    em: number
  },
): Glyph {
  const matrix = transform(frame.matrix, lineMatrixOf(source))
  const [a, b, c, d, x, baseline] = matrix
  // Area divided by the length along the line gives the height across it, so condensed type keeps
  // its size: with a = 6 and d = -12 it is 72 / 6 = 12, times `em`.
  const size = (Math.abs(a * d - b * c) / Math.hypot(a, b)) * em
  const angle = Math.abs((Math.atan2(b, a) * 180) / Math.PI)
  const slant = Math.abs(angle - Math.round(angle / 90) * 90)
  // 3° is upright, 8° slanted and 88° sideways. Upside-down text, at 180°, also counts as
  // sideways.
  const direction = slant > MAX_SLANT_DEGREES ? 'slanted' : angle < 45 ? 'upright' : 'sideways'
  const [ascent, descent] = font.hangs ? [0, 1] : [ASCENT_EM, DESCENT_EM]
  const width = Math.abs(source.width)
  // The upright box ignores a slight tilt and uses `size`, which already includes the matrix. The
  // other box is in glyph units, hence `em`, and the matrix scales it.
  const { left, top, right, bottom } =
    direction === 'upright'
      ? { left: x, top: baseline - ascent * size, right: x + width * a, bottom: baseline + descent * size }
      : transformBox({ left: 0, top: -descent * em, right: width, bottom: ascent * em }, matrix)
  const { color } = source.run
  return {
    left,
    top,
    right,
    bottom,
    text: toWrittenText(text),
    baseline,
    size,
    font,
    color,
    direction,
    order,
    followsBlank,
    source,
  }
}

function placeShapes(shapes: Shape[], frame: Frame): Shape[] {
  // Shapes of one form share a single placed box object. Shapes without a form, or in one that
  // covers 60% of the page or more, find no entry and get undefined.
  const forms = new Map<Box | undefined, Box | undefined>()
  for (const { form } of shapes) {
    // Some programs wrap the whole page in a form.
    const isFigure = form && areaOf(form) < frame.width * frame.height * 0.6
    if (isFigure && !forms.has(form)) forms.set(form, transformBox(form, frame.matrix))
  }
  return shapes.map((shape) => ({
    ...transformBox(shape, frame.matrix),
    kind: shape.kind,
    form: forms.get(shape.form),
  }))
}

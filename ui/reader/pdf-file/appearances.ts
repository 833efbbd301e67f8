// Creates the appearance of annotations for programs that take it from the file. Programs that draw annotations by
// themselves do not always do so well: some cover the text under a highlight, and many can only draw Latin letters.
import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib'
import type { RGB } from '../../../base/pdf/colors'
import { getRotationTransform } from '../../../base/pdf/geometry'
import type { PageRotation, Rect, TextMarkup } from '../../../base/pdf/types'

const UNDERLINE_SHARE = 0.08 // relative to the height of the line

/** Returns undefined if there is no area to fill. */
export function createMarkupAppearance(
  pdf: PDFDocument,
  { type, rects, rect, color, textRotation }: Markup,
): PDFRef | undefined {
  const [left, bottom, right, top] = rect
  if (right <= left || top <= bottom) return undefined
  const areas = rects.map((line) => markedAreas[type](line, textRotation))
  const outlines = areas.map(
    ([x1, y1, x2, y2]) => `${[x1 - left, y1 - bottom, x2 - x1, y2 - y1].map(formatPdfNumber).join(' ')} re`,
  )
  const content = [
    'q',
    '/Multiply gs', // This keeps the text readable.
    `${color.map(formatPdfNumber).join(' ')} rg`,
    `${outlines.join('\n')} f`, // Filled one by one, overlapping lines would be darker there.
    'Q',
  ]
  const resources = { ExtGState: { Multiply: { Type: 'ExtGState', BM: 'Multiply' } } }
  return addForm(pdf, [0, 0, right - left, top - bottom], content, resources)
}

interface Markup {
  type: TextMarkup
  /** One for each line. */
  rects: readonly Rect[]
  /** The box around all lines. */
  rect: Rect
  color: RGB
  textRotation: PageRotation
}

const markedAreas: Record<TextMarkup, (line: Rect, rotation: PageRotation) => Rect> = {
  highlight: (line) => line,
  underline: barUnder,
}

/** Returns the bar at the lower side of the letters. */
function barUnder([x1, y1, x2, y2]: Rect, rotation: PageRotation): Rect {
  const thickness = Math.max(1, UNDERLINE_SHARE * (rotation % 180 ? x2 - x1 : y2 - y1))
  if (rotation === 90) return [x2 - thickness, y1, x2, y2]
  if (rotation === 180) return [x1, y2 - thickness, x2, y2]
  if (rotation === 270) return [x1, y1, x1 + thickness, y2]
  return [x1, y1, x2, y1 + thickness]
}

/** Draws the picture of a text box with the position and rotation of the box. `rect` is its visible part. */
export function createPictureAppearance(
  pdf: PDFDocument,
  { picture, box, rotation, rect }: { picture: PDFRef; box: Rect; rotation: number; rect: Rect },
): PDFRef {
  const [x1, y1, x2, y2] = box
  const matrix = (numbers: readonly number[]) => `${numbers.map(formatPdfNumber).join(' ')} cm`
  const content = [
    'q',
    matrix(getRotationTransform(box, rotation)),
    matrix([x2 - x1, 0, 0, y2 - y1, x1, y1]),
    '/Picture Do',
    'Q',
  ]
  return addForm(pdf, rect, content, { XObject: { Picture: picture } })
}

/** Draws strokes with round ends, because many programs draw nothing for a dot without them. */
export function createInkAppearance(
  pdf: PDFDocument,
  { strokes, width, color, rect }: { strokes: number[][]; width: number; color: RGB; rect: Rect },
): PDFRef {
  const lines = strokes.map((stroke) =>
    stroke
      .flatMap((x, index) =>
        index % 2
          ? []
          : `${formatPdfNumber(x)} ${formatPdfNumber(stroke[index + 1] ?? 0)} ${index ? 'l' : 'm'}`,
      )
      .join(' '),
  )
  const pen = `${color.map(formatPdfNumber).join(' ')} RG ${formatPdfNumber(width)} w 1 J 1 j`
  return addForm(pdf, rect, ['q', pen, ...lines, 'S', 'Q'], {})
}

const addForm = (pdf: PDFDocument, box: Rect, content: string[], resources: Resources) =>
  pdf.context.register(
    pdf.context.flateStream(content.join('\n'), {
      Type: 'XObject',
      Subtype: 'Form',
      BBox: box,
      Resources: resources,
    }),
  )

type Resources = Record<string, Record<string, PDFRef | Record<string, string>>>

/** Formats a number without an exponent, which PDF does not allow. */
export function formatPdfNumber(value: number): string {
  if (!Number.isFinite(value)) return '0'
  return Number.isInteger(value) ? String(value) : value.toFixed(4).replace(/\.?0+$/, '')
}

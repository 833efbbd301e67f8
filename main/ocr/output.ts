// Reads the output of the two recognition programs.
import type { OcrResult, OcrTextBox } from '../../bridge/records'

type Point = OcrTextBox['boxes'][number]

interface VisionOutput {
  info: { width: number; height: number }
  /** Corners as fractions of the picture's size. */
  observations: {
    quad: Record<'topLeft' | 'topRight' | 'bottomRight' | 'bottomLeft', Point>
    text: string
  }[]
}

/**
 * Throws if the output isn't JSON, whereas `parseRapidOcrOutput` returns an empty result when
 * nothing matches.
 */
export function parseVisionOcrOutput(output: string): OcrResult {
  const { info, observations }: VisionOutput = JSON.parse(output)
  const toPixels = ({ x, y }: Point) => ({ x: Math.round(x * info.width), y: Math.round(y * info.height) })
  return toResult(
    observations.map(({ quad: { topLeft, topRight, bottomRight, bottomLeft }, text }) => ({
      boxes: [topLeft, topRight, bottomRight, bottomLeft].map(toPixels),
      text,
    })),
  )
}

/**
 * The number links a box to its text. A box matches only with exactly four corners in whole
 * pixels, which can be negative.
 */
const BOX = /TextBox\[(\d+)\]\(\+padding\)\[score\([^)]*\),((?:(?:, )?\[x: -?\d+, y: -?\d+\]){4})\]/g
const POINT = /x: (-?\d+), y: (-?\d+)/g
/** The text can contain brackets too. */
const TEXT = /textLine\[(\d+)\]\((.*)\)/g

export function parseRapidOcrOutput(output: string): OcrResult {
  // Boxes are looked up by number, because they and the texts can come in any order.
  const boxes = new Map(
    Array.from(output.matchAll(BOX), ([, n, points = '']) => [Number(n), toPoints(points)]),
  )
  const texts = Array.from(output.matchAll(TEXT), ([, n, text = '']) => ({ n: Number(n), text }))
  // Empty texts go only after the numbers have been read, so the others still find their boxes.
  // The sort is numeric: 9 comes before 10. A text without a matching box stays, with no corners.
  return toResult(
    texts
      .filter(({ text }) => text)
      .sort((a, b) => a.n - b.n)
      .map(({ n, text }) => ({ boxes: boxes.get(n) ?? [], text })),
  )
}

const toPoints = (text: string): Point[] =>
  Array.from(text.matchAll(POINT), ([, x, y]) => ({ x: Number(x), y: Number(y) }))

/**
 * `index` is the place in the finished list, not the program's number.
 */
const toResult = (boxes: Omit<OcrTextBox, 'index'>[]): OcrResult => ({
  textBoxes: boxes.map((box, index) => ({ index, ...box })),
  textInfo: boxes.map(({ text }) => text).join(''),
})

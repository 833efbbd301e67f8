// Answers the page's request for its characters, within the engine's worker (see `patch.js`).
import type { PageRotation, Rect } from '../../../ui/reader/core/types'
import { type EngineFont, type Gap, type Glyph, GlyphCollector } from './glyphs'
import { type PackedCharacters, type PlacedChar, pack } from './packed'
import { markBreaks } from './text-flow'

export { noteReversal } from './glyphs'

interface EnginePage {
  extractTextContent(options: object): Promise<void>
}

const ignoredText = { enqueue() {}, ready: Promise.resolve(), desiredSize: Number.MAX_SAFE_INTEGER }

export async function readPageCharacters(
  page: EnginePage,
  job: { handler: unknown; task: unknown },
  orderText: (text: string, level: number, isVertical: boolean) => unknown,
): Promise<PackedCharacters> {
  const intersector = new GlyphCollector(orderText)
  await page.extractTextContent({
    ...job,
    intersector,
    sink: ignoredText,
    includeMarkedContent: false,
    disableNormalization: true,
  })
  const chars = placeCharacters(intersector.content)
  markBreaks(chars)
  return pack(chars)
}

export function placeCharacters(content: readonly (Glyph | Gap)[]): PlacedChar[] {
  const chars: PlacedChar[] = []
  for (const part of content) {
    if (typeof part !== 'string') {
      chars.push(...splitGlyph(part))
      continue
    }
    const last = chars.at(-1)
    if (last) last[part === '\n' ? 'lineBreakAfter' : 'spaceAfter'] = true
  }
  return chars
}

/** A glyph that stands for several letters gives each its share of the width. */
function splitGlyph(glyph: Glyph): PlacedChar[] {
  const letters = [...glyph.text]
  const name = glyph.font.name ?? ''
  return letters.map((c, index) => {
    const rect = glyphRect(glyph, index / letters.length, (index + 1) / letters.length)
    return {
      c,
      rect,
      inlineRect: rect,
      rotation: rotationOf(glyph),
      bold: /bold|black|heavy/i.test(name),
      italic: /italic|oblique/i.test(name),
    }
  })
}

/** The box of a part of the glyph, `from` and `to` being shares of its advance. */
function glyphRect({ matrix, advance, font }: Glyph, from: number, to: number): Rect {
  const { ascent, descent } = heightOf(font)
  const [left, bottom, right, top] = font.vertical
    ? [-0.5, advance * from, 0.5, advance * to] // the pen stands in the middle above the glyph
    : [advance * from, descent, advance * to, ascent]
  const corners = [
    [left, bottom],
    [right, bottom],
    [left, top],
    [right, top],
  ] as [number, number][]
  const [a, b, c, d, e, f] = matrix as [number, number, number, number, number, number]
  const xs = corners.map(([x, y]) => a * x + c * y + e)
  const ys = corners.map(([x, y]) => b * x + d * y + f)
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}

/** Many fonts say nothing or nonsense about their height. */
function heightOf({ ascent = 0, descent = 0 }: EngineFont) {
  const isPlausible = ascent > 0.4 && ascent < 1.5 && descent <= 0 && descent > -0.8
  return isPlausible ? { ascent, descent } : { ascent: 0.8, descent: -0.2 }
}

/** The direction in which the text runs, to the nearest quarter. */
function rotationOf({ matrix, font }: Glyph): PageRotation {
  const [a = 1, b = 0, c = 0, d = 1] = matrix
  const angle = font.vertical ? Math.atan2(-d, -c) : Math.atan2(b, a)
  return (((Math.round(angle / (Math.PI / 2)) + 4) % 4) * 90) as PageRotation
}

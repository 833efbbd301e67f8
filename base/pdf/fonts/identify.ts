// Recognises a font of TeX by the sizes of its glyphs.
import { sortBy } from 'es-toolkit'
import { type GlyphSize, type KnownFont, knownFonts } from './known-fonts'

export interface TexFont {
  name: string
  /** By code. */
  characters: Map<number, string>
}

type Glyphs = ReadonlyMap<number, GlyphSize>

interface Match {
  font: KnownFont
  /** The font size in the unit of the glyphs. */
  fontSize: number
  /** The root mean square of all differences, in units of the font size. */
  error: number
}

/**
 * Tolerances, each with the smallest number of glyphs that it needs. A few glyphs can look like those of another font by
 * chance. A known font size counts as one more.
 */
const MAX_ERRORS = [
  [8, 0.05],
  [3, 0.04],
  [2, 0.02],
  [1, 0.01],
] as const

const MAX_GLYPH_ERROR = 0.12

/** How much worse another character must match before it is ruled out. */
const CLEAR_DIFFERENCE = 0.03

/** With fewer glyphs, even a common letter or digit of an unknown font can look like a sign in one of TeX's fonts. */
const MIN_DISTINCT_GLYPHS = 3
const PRINTABLE_ASCII = /^[!-~]$/

/**
 * `glyphs` are by code, and their sizes in any unit. `fontSize` is in the same unit, if it is known. Returns undefined when
 * they look like no font of TeX.
 */
export function identifyTexFont(glyphs: Glyphs, fontSize?: number): TexFont | undefined {
  const matches = sortBy(
    knownFonts().flatMap((font) => match(glyphs, font, fontSize) ?? []),
    ['error'],
  )
  const [best] = matches
  const evidence = glyphs.size + (fontSize ? 1 : 0)
  const [, maxError] = MAX_ERRORS.find(([count]) => evidence >= count) ?? []
  if (!best || !maxError || best.error > maxError) return undefined
  const likely = matches.filter(({ error }) => error < best.error * 1.5 + 0.005)
  const characters = new Map<number, string>()
  for (const [code, size] of glyphs) {
    const mayBeOther = glyphs.size < MIN_DISTINCT_GLYPHS && PRINTABLE_ASCII.test(String.fromCharCode(code))
    const character = mayBeOther
      ? readGlyph(code, size, matches, 2 * CLEAR_DIFFERENCE)
      : readGlyph(code, size, likely, CLEAR_DIFFERENCE)
    if (character) characters.set(code, character)
  }
  return { name: best.font.name, characters }
}

/** Returns undefined when the font lacks one of the glyphs. */
function match(glyphs: Glyphs, font: KnownFont, knownFontSize?: number): Match | undefined {
  const pairs: [found: number, expected: number][] = []
  for (const [code, size] of glyphs) {
    const expected = font.sizes[code]
    if (!expected) return undefined
    for (const [at, value] of size.entries()) pairs.push([value, expected[at] as number])
  }
  const sum = (termOf: (found: number, expected: number) => number) =>
    pairs.reduce((total, [found, expected]) => total + termOf(found, expected), 0)
  const fontSize =
    knownFontSize ?? sum((found, expected) => found * expected) / sum((_, expected) => expected ** 2)
  if (!(fontSize > 0)) return undefined
  const error = Math.sqrt(sum((found, expected) => (found / fontSize - expected) ** 2) / pairs.length)
  return { font, fontSize, error }
}

/** Returns undefined when several characters have about this size in the fonts. */
function readGlyph(
  code: number,
  size: GlyphSize,
  fonts: readonly Match[],
  clearDifference: number,
): string | undefined {
  const errors = new Map<string, number>()
  for (const { font, fontSize } of fonts) {
    const character = font.characters[code] as string
    const expected = font.sizes[code] as GlyphSize
    const error = Math.max(...size.map((value, at) => Math.abs(value / fontSize - (expected[at] as number))))
    errors.set(character, Math.min(error, errors.get(character) ?? Infinity))
  }
  const [best, second] = sortBy([...errors], [([, error]) => error])
  if (!best || best[1] > MAX_GLYPH_ERROR) return undefined
  return second && second[1] < best[1] + clearDifference ? undefined : best[0]
}

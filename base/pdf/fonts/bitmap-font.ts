// Reads the characters of TeX's bitmap fonts. In PDFs, these fonts have neither a name nor a table of their characters, and
// their glyphs are only numbered.
import { median } from 'es-toolkit'
import { type Dictionary, readGlyphNames } from './dictionary'
import { identifyTexFont, type TexFont } from './identify'
import type { GlyphSize } from './known-fonts'

interface Stream {
  getBytes(length: number): Uint8Array
  reset(): void
}

interface Properties {
  hasIncludedToUnicodeMap?: boolean
  toUnicode: { length: number; get(code: number): string | undefined }
}

const MAX_HEAD_BYTES = 100
const CODES_COUNT = 256
/** Ghostscript's name for the character of code 0, which no name in a PDF can hold. */
const ZERO_NAME = 'BnZr'

/**
 * The first operator of a glyph gives its width, a zero, and the box of its ink. An outline may follow, as in the figures
 * of many plotting programs. Those fonts aren't TeX's, but a few of their letters can have the same sizes.
 */
const GLYPH_HEAD =
  /^\s*([-+\d.]+)\s+[-+\d.]+\s+([-+\d.]+)\s+([-+\d.]+)\s+([-+\d.]+)\s+([-+\d.]+)\s+d1\b(?!(?:\s+[-+\d.]+){2}\s+m\b)/

/** How far the ink of slanted letters is off the middle, as a share of their width. */
const MIN_SLANTED_SHIFT = 0.045
/** With fewer, an "f" alone would make a font slanted. */
const MIN_SLANTED_GLYPHS = 3

/** Returns undefined for other fonts, and when it isn't sure which one it is. */
export function readBitmapFont(font: Dictionary, properties: Properties): TexFont | undefined {
  const names = readGlyphNames(font)
  if (!names.size || [...names].some(([code, name]) => !isNumber(name, code))) return undefined
  if (properties.hasIncludedToUnicodeMap && !hasEmptyTable(properties, names)) return undefined
  const outlines = font.get('CharProcs') as Partial<Dictionary> | undefined
  const sizes = new Map<number, GlyphSize>()
  const shifts: number[] = []
  for (const [code, name] of names) {
    const glyph = readGlyph(outlines?.get?.(name) as Partial<Stream> | undefined)
    if (!glyph) continue
    sizes.set(code, glyph.size)
    shifts.push(glyph.shift)
  }
  const found = sizes.size ? identifyTexFont(sizes, readFontSize(font)) : undefined
  const isSlanted = shifts.length >= MIN_SLANTED_GLYPHS && median(shifts) > MIN_SLANTED_SHIFT
  return found && isSlanted ? toSlanted(found) : found
}

const toSlanted = (font: TexFont): TexFont => ({
  ...font,
  name: font.name.replace(/^(CM|EC)RM?1\d+$/, '$1SL10'),
})

/** Returns undefined for fonts that are measured in pixels of the page. */
function readFontSize(font: Dictionary): number | undefined {
  const matrix = font.getArray('FontMatrix')
  const scale = Array.isArray(matrix) ? matrix[0] : 1
  return scale > 0 && scale < 0.1 ? 1 / scale : undefined
}

/** Programs that make PDFs from TeX's output name each glyph after its code, in one of these ways. */
const isNumber = (name: string, code: number) =>
  name === `a${code}` ||
  name === (code ? String.fromCharCode(code) : ZERO_NAME) ||
  name === shortNumber(code) ||
  name.replace('#', 'x') === `x${code.toString(16).toUpperCase().padStart(2, '0')}`

const shortNumber = (code: number) => (code + 360).toString(36).toUpperCase()

/**
 * Ghostscript adds a table of characters that repeats the codes, or takes short numbers for the names of characters: "AE",
 * "CR". The engine can't change a table for all of Unicode.
 */
const hasEmptyTable = ({ toUnicode }: Properties, names: ReadonlyMap<number, string>) =>
  toUnicode.length <= CODES_COUNT &&
  [...names].every(
    ([code, name]) =>
      name === shortNumber(code) || [undefined, String.fromCharCode(code)].includes(toUnicode.get(code)),
  )

function readGlyph(glyph: Partial<Stream> | undefined): { size: GlyphSize; shift: number } | undefined {
  const [, width = 0, left = 0, bottom = 0, right = 0, top = 0] =
    GLYPH_HEAD.exec(readHead(glyph))?.map(Number) ?? []
  if (top === bottom) return undefined
  return { size: [width, bottom, top], shift: width ? (left + right) / 2 / width - 0.5 : 0 }
}

/** Returns no text for a damaged glyph, because the engine can still draw the others of the font. */
function readHead(glyph: Partial<Stream> | undefined): string {
  try {
    const head = String.fromCharCode(...(glyph?.getBytes?.(MAX_HEAD_BYTES) ?? []))
    glyph?.reset?.()
    return head
  } catch {
    return ''
  }
}

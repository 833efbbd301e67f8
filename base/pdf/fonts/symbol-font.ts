// Reads the signs of TeX's fonts for formulas. Many of their names are in no list of characters, so a PDF engine takes the
// codes for characters: "≲" becomes ".", "⌊" becomes "b", and "ϵ" vanishes.
import { median } from 'es-toolkit'
import { type Dictionary, readGlyphNames } from './dictionary'
import { type KnownFont, knownFonts } from './known-fonts'

interface Properties {
  name: string
  composite?: boolean
  hasIncludedToUnicodeMap?: boolean
  baseEncodingName?: string | null
  toUnicode: { has(code: number): boolean; get(code: number): string | undefined }
}

/** Fonts with the same signs as one of the known fonts, by their names without the size and the mark of a subset. */
const FAMILIES: [family: RegExp, knownFont: string][] = [
  [/^(CMMIB?|r?[tp]xb?mi|RMTMIB?)$/, 'CMMI10'],
  [/^(CMB?SY|[tp]xb?sy)$/, 'CMSY10'],
  [/^CMEX$/, 'CMEX10'],
  [/^(MSAM|[tp]xb?sya)$/, 'MSAM10'],
  [/^(MSBM|[tp]xb?syb)$/, 'MSBM10'],
  [/^LASYB?$/, 'LASY10'],
]
const FAMILY_NAME = /^(?:[A-Z]{6}\+)?([A-Za-z]+?)s?\d*$/

/** As a share of the font size. Most glyphs of a font with other codes differ by more from the known one. */
const MAX_WIDTH_DIFFERENCE = 0.12

/** Returns the characters that the engine can't read, by their codes. */
export function readSymbolFont(properties: Properties, font: Dictionary): Map<number, string> {
  const { name, composite, hasIncludedToUnicodeMap, baseEncodingName, toUnicode } = properties
  const known = composite || hasIncludedToUnicodeMap ? undefined : findKnownFont(name)
  if (!known || !hasWidthsOf(known, readWidths(font))) return new Map()
  const names = readGlyphNames(font)
  if (!hasCodesOf(known, new Map([...names.keys()].map((code) => [code, toUnicode.get(code)]))))
    return new Map()
  const isRead = (code: number) => (names.has(code) ? toUnicode.has(code) : baseEncodingName)
  const characters = known.characters.map((character, code) => [code, character] as const)
  return new Map(characters.filter(([code, character]) => character.trim() && !isRead(code)))
}

/** A program can give other codes to the glyphs. Then most of the names that the engine knows are at other places. */
function hasCodesOf(known: KnownFont, read: ReadonlyMap<number, string | undefined>): boolean {
  const characters = [...read].filter(([, character]) => character)
  const same = characters.filter(([code, character]) => character === known.characters[code])
  return same.length >= characters.length / 2
}

/** Smaller sizes of a font are wider, all glyphs to the same degree. */
function hasWidthsOf({ sizes }: KnownFont, widths: ReadonlyMap<number, number>): boolean {
  const pairs = [...widths].map(([code, width]) => [width, sizes[code]?.[0] || Infinity] as const)
  const scale = median(pairs.map(([width, expected]) => width / expected))
  return median(pairs.map(([width, expected]) => Math.abs(width / scale - expected))) < MAX_WIDTH_DIFFERENCE
}

function findKnownFont(fullName: string): KnownFont | undefined {
  const [, family = ''] = FAMILY_NAME.exec(fullName) ?? []
  const [, wanted] = FAMILIES.find(([names]) => names.test(family)) ?? []
  return wanted ? knownFonts().find(({ name }) => name === wanted) : undefined
}

/** Returns the widths of the glyphs that the document uses, by code and in units of the font size. */
function readWidths(font: Dictionary): Map<number, number> {
  const [widths, firstCode] = [font.getArray('Widths'), Number(font.get('FirstChar'))]
  const used = Array.isArray(widths) ? [...widths.entries()].filter(([, width]) => width > 0) : []
  return new Map(used.map(([at, width]) => [firstCode + at, width / 1000]))
}

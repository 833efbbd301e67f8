// Writes the maps from a font's glyphs to characters, which PDF viewers need to search and copy text.
import { PDFArray, PDFDict, type PDFDocument, PDFName, PDFNumber, PDFRef } from '@cantoo/pdf-lib'
import { chunk, once, range } from 'es-toolkit'
import { decodeContent } from '../rewrite/content-stream'
import { type FontChoice, pictureOf } from './fonts'

const SINGLE_ENTRIES = /beginbfchar([\s\S]*?)endbfchar/g
const RANGE_ENTRIES = /beginbfrange([\s\S]*?)endbfrange/g
const MAX_GLYPHS_OF_SHAPED_FONT = 8192
const MAX_ENTRIES_PER_BLOCK = 100

/** Applies `change` to the text of each glyph in the document's fonts. */
export function rewriteCharacterMaps({ context }: PDFDocument, change: (text: string) => string) {
  for (const [, object] of context.enumerateIndirectObjects()) {
    const ref = object instanceof PDFDict && object.get(PDFName.of('ToUnicode'))
    if (!(ref instanceof PDFRef)) continue
    const entries = readEntries(decodeContent(context.lookup(ref)))
    context.assign(
      ref,
      context.flateStream(writeCharacterMap(entries.map(([code, text]) => [code, change(text)]))),
    )
  }
}

/**
 * Skia names a glyph by the lowest character that has it: "人" becomes the radical "⼈", which no search finds.
 * Returns a function that finds the character which was really `drawn`.
 */
export function trueCharacters(drawn: ReadonlySet<string>, fonts: FontChoice): (text: string) => string {
  const drawnByPicture = once(
    () => new Map([...drawn].map((character) => [pictureOf(character, fonts.serif), character])),
  )
  return (text) => {
    // A glyph that Skia cannot name is U+0000, which it refuses to draw.
    if (drawn.has(text) || text.includes('\0')) return text
    const decomposed = text.normalize('NFKC') // Ligatures and most radicals.
    if ([...decomposed].every((character) => drawn.has(character))) return decomposed
    return drawnByPicture().get(pictureOf(text, fonts.serif)) ?? text
  }
}

/**
 * Skia embeds Chinese faces as several Type 3 fonts. Poppler guesses the size of each from its first glyph that has a
 * width, and tears a line apart where the guesses differ. So the first, the unused code 0, gets half an em in all.
 */
export function evenOutTypeSizes({ context }: PDFDocument) {
  for (const [, font] of context.enumerateIndirectObjects()) {
    if (!(font instanceof PDFDict) || font.get(PDFName.of('Subtype')) !== PDFName.of('Type3')) continue
    const unit = font.lookup(PDFName.of('FontMatrix'), PDFArray).lookup(0, PDFNumber).asNumber()
    font.lookup(PDFName.of('Widths'), PDFArray).set(0, PDFNumber.of(0.5 / unit))
  }
}

export function writeCharacterMap(entries: readonly [hexCode: string, text: string][]): string {
  const digits = entries[0]?.[0].length ?? 2
  return [
    '/CIDInit /ProcSet findresource begin 12 dict begin begincmap',
    '/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def',
    '/CMapName /Adobe-Identity-UCS def /CMapType 2 def',
    `1 begincodespacerange <${'0'.repeat(digits)}> <${'F'.repeat(digits)}> endcodespacerange`,
    ...chunk(entries, MAX_ENTRIES_PER_BLOCK).flatMap((block) => [
      `${block.length} beginbfchar`,
      ...block.map(([code, text]) => `<${code}> <${toHex(text)}>`),
      'endbfchar',
    ]),
    'endcmap CMapName currentdict /CMap defineresource pop end end',
  ].join('\n')
}

/** Maps every glyph to a blank, also unmapped ones, whose codes PDF viewers would take for characters. */
export function blankCharacterMaps(document: PDFDocument) {
  const { context } = document
  for (const [, font] of context.enumerateIndirectObjects()) {
    const ref = font instanceof PDFDict && font.get(PDFName.of('ToUnicode'))
    if (!(font instanceof PDFDict) || !(ref instanceof PDFRef)) continue
    const [count, digits] = font.has(PDFName.of('DescendantFonts'))
      ? [MAX_GLYPHS_OF_SHAPED_FONT, 4]
      : [256, 2]
    const entries = range(count).map((code): [string, string] => [
      code.toString(16).padStart(digits, '0'),
      ' ',
    ])
    context.assign(ref, context.flateStream(writeCharacterMap(entries)))
  }
}

function readEntries(map: string): [hexCode: string, text: string][] {
  const rows = (pattern: RegExp) =>
    [...map.matchAll(pattern)]
      .flatMap(([, block = '']) => block.trim().split('\n'))
      .map((row) => row.match(/\w+/g) ?? [])
  const singles = rows(SINGLE_ENTRIES).map(([code = '', text = '']): [string, string] => [
    code,
    fromHex(text),
  ])
  const ranges = rows(RANGE_ENTRIES).flatMap(([first = '', last = '', text = '']) => {
    const [start, end] = [Number.parseInt(first, 16), Number.parseInt(last, 16)]
    return range(end - start + 1).map((step): [string, string] => [
      (start + step).toString(16).padStart(first.length, '0'),
      String.fromCodePoint((fromHex(text).codePointAt(0) ?? 0) + step),
    ])
  })
  return [...singles, ...ranges]
}

const fromHex = (hex: string) => Buffer.from(hex, 'hex').swap16().toString('utf16le')
const toHex = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex')

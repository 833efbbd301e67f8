// Skia names a glyph by the lowest character that has it: "人" becomes the radical "⼈", which no search finds.
import { PDFDict, type PDFDocument, PDFName, PDFRef } from '@cantoo/pdf-lib'
import { chunk, once, range } from 'es-toolkit'
import { decodeContent } from '../rewrite/content-stream'
import { type FontChoice, pictureOf } from './fonts'

const SINGLE_ENTRIES = /beginbfchar([\s\S]*?)endbfchar/g
const RANGE_ENTRIES = /beginbfrange([\s\S]*?)endbfrange/g
const ALL_ENTRIES = /\d+ beginbf[\s\S]*endbf(?:char|range)/
const MAX_ENTRIES_PER_BLOCK = 100

/** Rewrites the fonts' maps from glyphs to text so that they name the characters that were `drawn`. */
export function mendCharacterMaps({ context }: PDFDocument, drawn: ReadonlySet<string>, fonts: FontChoice) {
  const drawnByPicture = once(
    () => new Map([...drawn].map((character) => [pictureOf(character, fonts.serif), character])),
  )
  const mend = (text: string) => {
    // A glyph that Skia cannot name is U+0000, which it refuses to draw.
    if (drawn.has(text) || text.includes('\0')) return text
    const decomposed = text.normalize('NFKC') // Ligatures, the forms of Arabic letters, most radicals.
    if ([...decomposed].every((character) => drawn.has(character))) return decomposed
    return drawnByPicture().get(pictureOf(text, fonts.serif)) ?? text
  }
  for (const [, object] of context.enumerateIndirectObjects()) {
    const ref = object instanceof PDFDict && object.get(PDFName.of('ToUnicode'))
    if (!(ref instanceof PDFRef)) continue
    const map = decodeContent(context.lookup(ref))
    const entries = readEntries(map).map(([code, text]) => `<${code}> <${toHex(mend(text))}>`)
    const blocks = chunk(entries, MAX_ENTRIES_PER_BLOCK).map(
      (block) => `${block.length} beginbfchar\n${block.join('\n')}\nendbfchar`,
    )
    context.assign(ref, context.flateStream(map.replace(ALL_ENTRIES, blocks.join('\n'))))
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

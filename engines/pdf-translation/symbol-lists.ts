// Separates the symbols in lists like "c  speed of light", so that they keep their place and look beside the translations.
import { sharedMeaningStart } from '../common/pages/layout/definitions'
import { isMathGlyph } from '../common/pages/layout/formulas'
import type { AnalyzedPage, Glyph, Line, Span, TextBlock } from '../common/pages/model'
import { toCharacters } from '../common/pages/text/characters'

/** Makes the symbol of each entry the marker of its block. */
export const separateSymbols = (page: AnalyzedPage): AnalyzedPage => ({
  ...page,
  blocks: page.blocks.map((block, at) => {
    const beside = [page.blocks[at - 1], page.blocks[at + 1]]
    return block.kind === 'paragraph' && !block.continues ? withSymbolAsMarker(block, beside) : block
  }),
})

function withSymbolAsMarker(block: TextBlock, beside: (TextBlock | undefined)[]): TextBlock {
  const first = block.lines[0] as Line
  const [edge] = beside.flatMap((other) => {
    const line = other?.column === block.column && other.lines[0]
    return (line && sharedMeaningStart(first, line)) || []
  })
  if (edge === undefined) return block
  const symbol = first.glyphs.slice(
    0,
    first.glyphs.findIndex(({ left }) => left > edge - 1),
  )
  const spans = isSymbol(symbol, first) && withoutStart(block.spans, symbol)
  return spans ? { ...block, spans, marker: symbol } : block
}

/** Tells symbols, names in code and abbreviations from words, which need a translation. */
function isSymbol(glyphs: readonly Glyph[], { size }: Line): boolean {
  const letters = glyphs.filter(
    (glyph) => !isMathGlyph(glyph) && !glyph.font.isMono && glyph.size > size * 0.85,
  )
  const words = letters.map(({ text }) => text).join('')
  return !/\p{L}{2}\p{Ll}|\p{Lo}/u.test(words)
}

/** Returns the spans without the given first glyphs, or undefined if a formula holds some of them and more. */
function withoutStart(spans: readonly Span[], start: readonly Glyph[]): Span[] | undefined {
  let toRemove = lengthOf(start)
  const rest: Span[] = []
  for (const span of spans) {
    if (span.glyphs && toRemove > 0) {
      if (!span.glyphs.every((glyph) => start.includes(glyph))) return undefined
      toRemove -= lengthOf(span.glyphs)
      continue
    }
    let at = 0
    for (; at < span.text.length && (toRemove > 0 || (!rest.length && span.text[at] === ' ')); at++)
      if (span.text[at] !== ' ') toRemove--
    if (at < span.text.length) rest.push({ ...span, text: span.text.slice(at) })
  }
  return rest
}

/** Counts the letters without blanks. An accent and its letter are one. */
const lengthOf = (glyphs: readonly Glyph[]) =>
  toCharacters(glyphs).reduce((sum, character) => sum + character.text.trim().length, 0)

// Separates the page numbers in a table of contents, so that they stay in place while the titles are translated.
import { boxAround } from '../common/pages/box'
import { toSegment } from '../common/pages/layout/segments'
import type { AnalyzedPage, Glyph, Line, TextBlock } from '../common/pages/model'

/** Makes the page number of each entry a block of its own. */
export const separatePageNumbers = (page: AnalyzedPage): AnalyzedPage => ({
  ...page,
  blocks: page.blocks.flatMap((block) =>
    block.entryEnd?.number.length ? separate(block, block.entryEnd.number) : block,
  ),
})

function separate(block: TextBlock, number: Glyph[]): TextBlock[] {
  const last = block.lines.at(-1) as Line
  const title = withGlyphs(
    last,
    last.glyphs.filter((glyph) => !number.includes(glyph)),
  )
  const lines = [...block.lines.slice(0, -1), title]
  const numberLine = withGlyphs(last, number)
  return [
    { ...block, ...boxAround(lines), lines, spans: block.spans.slice(0, -1) },
    {
      ...block,
      ...boxAround([numberLine]),
      lines: [numberLine],
      kind: 'pageNumber',
      spans: [],
      marker: [],
      entryEnd: undefined,
    },
  ]
}

function withGlyphs(line: Line, glyphs: Glyph[]): Line {
  const segment = { ...toSegment(glyphs), baseline: line.baseline }
  return { ...segment, segments: [segment] }
}

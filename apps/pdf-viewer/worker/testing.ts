import type { EngineDocument } from './document-text'
import { type EngineMatrix, GlyphCollector } from './glyphs'
import { toReadingOrder } from './line-order'
import { TextPage } from './text-page'

export interface Line {
  text: string
  x?: number
  y: number
  size?: number
  /** The name of the font, such as "Bold". */
  font?: string
  /** Whether the line runs upwards instead of to the right. */
  runsUpwards?: boolean
}

export function createTextPage(lines: readonly Line[]): TextPage {
  const collector = new GlyphCollector()
  addGlyphs(collector, lines)
  return new TextPage(toReadingOrder(collector.content))
}

export const createDocument = (pages: readonly (readonly Line[])[]): EngineDocument => ({
  ensureDoc: async () => pages.length,
  getPage: async (pageIndex) => ({
    extractTextContent: async ({ intersector }) => addGlyphs(intersector, pages[pageIndex] ?? []),
  }),
})

/** Reports the glyphs and blanks like the engine. Each letter is half as wide as it is high. */
function addGlyphs(collector: GlyphCollector, lines: readonly Line[]) {
  for (const { text, x = 0, y, size = 10, font = '', runsUpwards } of lines) {
    const state = { font: { name: font, ascent: 0.8, descent: -0.2 }, fontSize: size, textHScale: 1 }
    for (const [index, c] of [...text].entries()) {
      const way = (index * size) / 2
      const matrix: EngineMatrix = runsUpwards
        ? [0, size, -size, 0, x, y + way]
        : [size, 0, 0, size, x + way, y]
      if (c === ' ') collector.addExtraChar(' ')
      else collector.addGlyph(matrix, size / 2, 0, c, state)
    }
  }
}

// Separates the cells of tables with borders, so that each is translated within its own.
import { grow } from '../common/pages/box'
import type { AnalyzedPage, TextBlock } from '../common/pages/model'

/** The least room between a border and the text beside it, as a share of the type size. */
const PADDING_EM = 0.25

/** Makes each cell that has text a block of its own. Tables whose cells are uncertain stay whole. */
export const separateCells = (page: AnalyzedPage): AnalyzedPage => ({
  ...page,
  blocks: page.blocks.flatMap((block) => (block.cells?.isBordered ? cellsOf(block.cells.rows) : block)),
})

const cellsOf = (rows: readonly TextBlock[][]) =>
  rows
    .flat()
    .filter(({ lines }) => lines.length)
    .map((cell) => ({ ...cell, column: grow(cell.column, -cell.size * PADDING_EM) }))

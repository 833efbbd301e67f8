// Reads the sections, tables and counts of a Word document. Its XML can be very long, so it is searched instead of
// parsed.
import { collapseSpace, cutText } from '../../../../base/cut-text'
import { docxRunText, docxStyleOf, namedHeadingLevel } from '../../../library'

export interface SectionLimits {
  maxSections?: number
  maxSectionChars?: number
}

export interface TableLimits {
  maxTables?: number
  maxRowsPerTable?: number
  maxCellChars?: number
}

interface Section {
  title: string
  /** The text before the first heading has no level. */
  level: number | null
  paragraphs: string[]
}

/**
 * Walks the paragraphs in order: a heading opens a section, and any other paragraph with text
 * joins the section opened last. Paragraphs without text are skipped unless they are headings.
 */
export function extractDocxSections(
  xml: string,
  { maxSections = 20, maxSectionChars = 240 }: SectionLimits = {},
) {
  const sections: Section[] = []
  const headingLevels: Record<number, number> = {}
  for (const paragraph of elementsOf(xml, 'w:p')) {
    const text = docxRunText(paragraph)
    const level = namedHeadingLevel(docxStyleOf(paragraph))
    if (level) {
      headingLevels[level] = (headingLevels[level] ?? 0) + 1
      // A heading without text is named after its position in the whole list. If text before it
      // already made "Document Start", it becomes "Heading 2".
      sections.push({ title: text || `Heading ${sections.length + 1}`, level, paragraphs: [] })
    } else if (text) {
      // Makes sure that a section exists before `at(-1)` is used below.
      if (!sections.length) sections.push({ title: 'Document Start', level: null, paragraphs: [] })
      sections.at(-1)?.paragraphs.push(text)
    }
  }
  // The counts cover the whole document, although `sections` is cut to `maxSections`. With 30
  // sections and the default limit, `sectionCount` is 30 and 20 are returned.
  return {
    sectionCount: sections.length,
    headingCount: sections.filter(({ level }) => level).length,
    headingLevels,
    sections: sections.slice(0, maxSections).map(({ title, level, paragraphs }) => ({
      title,
      level,
      paragraphCount: paragraphs.length,
      preview: shortText(paragraphs.join(' '), maxSectionChars),
    })),
  }
}

export function extractDocxTables(xml: string, limits: TableLimits = {}) {
  const { maxTables = 10, maxRowsPerTable = 50, maxCellChars = 200 } = limits
  const cellsOf = (row: string) =>
    elementsOf(row, 'w:tc').map((cell) => shortText(docxRunText(cell), maxCellChars))
  return elementsOf(xml, 'w:tbl', maxTables).map((table, index) => {
    // The row limit applies before rows without cells are dropped, so such rows use it up too.
    const ragged = elementsOf(table, 'w:tr', maxRowsPerTable)
      .map(cellsOf)
      .filter((cells) => cells.length > 0)
    // The 0 is for a table without rows, where `Math.max()` alone would return -Infinity.
    const columnCount = Math.max(0, ...ragged.map((cells) => cells.length))
    // Fills short rows with empty cells, so that rows of 3 and 2 cells both get 3 columns in the
    // Markdown.
    const rows = ragged.map((cells) =>
      Array.from({ length: columnCount }, (_, column) => cells[column] ?? ''),
    )
    return { index, rowCount: rows.length, columnCount, rows, markdown: toMarkdown(rows) }
  })
}

/** Nested elements are counted too. */
export const countElements = (xml: string, name: string): number => xml.match(startTag(name))?.length ?? 0

export function countPageBreaks(xml: string): number {
  // A `w:br` without this type is not a page break, for example a plain line break.
  const explicit = xml.match(startTag('w:br'))?.filter((tag) => /w:type="page"/i.test(tag)) ?? []
  return explicit.length + countElements(xml, 'w:lastRenderedPageBreak')
}

export const shortText = (text: string, maxChars: number): string => cutText(collapseSpace(text), maxChars)

/** Only matches whole names, because "w:tbl" is also the beginning of `w:tblPr`, `w:tblW` and others. */
const startTag = (name: string) => new RegExp(`<${name}(?=[\\s/>])[^<>]*>`, 'gi')

/** Returns the content from each start tag to the next closing tag, so a nested element ends the one around it. */
function elementsOf(xml: string, name: string, limit = Number.POSITIVE_INFINITY): string[] {
  // Both expressions are global and keep their position in `lastIndex`, so each call makes its own
  // pair.
  const [opening, closing] = [startTag(name), new RegExp(`</${name}>`, 'gi')]
  const contents: string[] = []
  for (let tag = opening.exec(xml); tag && contents.length < limit; tag = opening.exec(xml)) {
    // A self-closing element has no closing tag. Searching for one would take the end of a later
    // element.
    if (tag[0].endsWith('/>')) continue
    closing.lastIndex = opening.lastIndex
    const end = closing.exec(xml)
    if (!end) break
    contents.push(xml.slice(opening.lastIndex, end.index))
    // Goes on behind the closing tag. In `<w:tbl>A<w:tbl>B</w:tbl>C</w:tbl>` the one result is
    // `A<w:tbl>B`, and C belongs to none.
    opening.lastIndex = closing.lastIndex
  }
  return contents
}

function toMarkdown([head, ...body]: string[][]): string {
  if (!head) return ''
  // An unescaped "|" in a cell would start another column.
  const toLine = (cells: string[]) => `| ${cells.map((cell) => cell.replaceAll('|', '\\|')).join(' | ')} |`
  return [head, head.map(() => '---'), ...body].map(toLine).join('\n')
}

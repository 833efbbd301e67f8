// The library for Word files gives each table a grid of equal columns, whatever the widths of its cells, and LibreOffice
// uses only the grid. It also forgets how many columns a cell covers that goes on in the next row. This corrects both.
import JSZip from 'jszip'

const DOCUMENT = 'word/document.xml'
const INNERMOST_TABLE = /<w:tbl>(?:(?!<w:tbl>)[\s\S])*?<\/w:tbl>/g
const GRID = /(<w:tblGrid>)([\s\S]*?)(<\/w:tblGrid>)/
const ROW = /<w:tr>[\s\S]*?<\/w:tr>/g
const CELL = /<w:tcPr>[\s\S]*?<\/w:tcPr>/g

export async function fitTableGrids(docx: Uint8Array): Promise<Uint8Array> {
  const zip = await JSZip.loadAsync(docx)
  const xml = await zip.file(DOCUMENT)?.async('string')
  if (!xml?.includes('<w:tblGrid>')) return docx
  zip.file(DOCUMENT, fitTables(xml))
  return zip.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE' })
}

/** Takes each table out of the one around it first, so that only its own rows and cells are found. */
function fitTables(xml: string): string {
  const tables: string[] = []
  let rest = xml
  for (let count = -1; count < tables.length; ) {
    count = tables.length
    rest = rest.replace(INNERMOST_TABLE, (table) => `<table-${tables.push(fitTable(table)) - 1}/>`)
  }
  const putBack = (text: string): string =>
    text.replace(/<table-(\d+)\/>/g, (_, index) => putBack(tables[Number(index)] ?? ''))
  return putBack(rest)
}

function fitTable(table: string): string {
  const columnCount = GRID.exec(table)?.[2]?.match(/<w:gridCol /g)?.length ?? 0
  const edges: (number | undefined)[] = [0]
  /** The last cell that begins in each column. */
  const above = new Map<number, { span: number; width: number }>()
  const rows = table.replace(ROW, (row) => {
    let column = 0
    let left = 0
    return row.replace(CELL, (properties) => {
      const own = {
        span: Number(/<w:gridSpan w:val="(\d+)"/.exec(properties)?.[1]) || 1,
        width: Number(/<w:tcW w:w="(\d+)"/.exec(properties)?.[1] ?? 0),
      }
      const cell = (properties.includes('w:val="continue"') && above.get(column)) || own
      above.set(column, cell)
      column += cell.span
      left += cell.width
      if (cell.width) edges[column] ??= left
      return properties.replace('<w:gridSpan w:val="0"/>', `<w:gridSpan w:val="${cell.span}"/>`)
    })
  })
  const widths = columnWidths(edges, columnCount)
  if (!widths) return rows
  return rows.replace(
    GRID,
    (_, start, __, end) => start + widths.map((width) => `<w:gridCol w:w="${width}"/>`).join('') + end,
  )
}

/** Columns between which no cell begins or ends share their width. Returns undefined if the last edge is unknown. */
function columnWidths(edges: (number | undefined)[], count: number): number[] | undefined {
  if (edges[count] === undefined) return undefined
  const widths: number[] = []
  while (widths.length < count) {
    const column = widths.length
    const next = edges.findIndex((edge, index) => index > column && edge !== undefined)
    const width = ((edges[next] ?? 0) - (edges[column] ?? 0)) / (next - column)
    widths.push(...Array.from({ length: next - column }, () => Math.max(1, Math.round(width))))
  }
  return widths
}

// The library for Word files gives each table a grid of equal columns, whatever the widths of its cells, and
// LibreOffice uses only the grid. This replaces the grids by the widths of the cells.
import JSZip from 'jszip'

const DOCUMENT = 'word/document.xml'
/** A table's grid and the rest of the table, up to a table inside it. */
const GRID_AND_ROWS = /(<w:tblGrid>)([\s\S]*?)(<\/w:tblGrid>)([\s\S]*?)(?=<w:tbl>|<\/w:tbl>)/g
const ROW = /<w:tr>[\s\S]*?<\/w:tr>/g
const CELL_WIDTH = /<w:tcW w:w="(\d+)"/g

export async function fitTableGrids(docx: Uint8Array): Promise<Uint8Array> {
  const zip = await JSZip.loadAsync(docx)
  const xml = await zip.file(DOCUMENT)?.async('string')
  if (!xml?.includes('<w:tblGrid>')) return docx
  zip.file(DOCUMENT, fitGrids(xml))
  return zip.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE' })
}

const fitGrids = (xml: string): string =>
  xml.replace(GRID_AND_ROWS, (whole, start: string, grid: string, end: string, rows: string) => {
    const count = grid.match(/<w:gridCol /g)?.length
    // In a row with merged cells, a width can be that of several columns.
    const widths = (rows.match(ROW) ?? [])
      .map((row) => [...row.matchAll(CELL_WIDTH)].map(([, width]) => Number(width)))
      .find((row) => row.length === count && row.every(Boolean))
    if (!widths) return whole
    return start + widths.map((width) => `<w:gridCol w:w="${width}"/>`).join('') + end + rows
  })

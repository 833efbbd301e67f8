/** Limits the spans of a faulty or malicious file. No printed table is wider. */
const MAX_COLUMN_SPAN = 100

/**
 * Returns HTML without a table as it is. Markdown has no spans, so the places that a span covers become empty cells.
 */
export function convertHTMLTableToMarkdown(html: string): string {
  const table = new DOMParser().parseFromString(html, 'text/html').querySelector('table')
  const rows = table ? readRows(table) : []
  const [head, ...body] = rows
  if (!head) return html
  const width = Math.max(...rows.map((cells) => cells.length))
  const write = (cells: string[]) =>
    `| ${Array.from({ length: width }, (_, column) => cells[column] ?? '').join(' | ')} |`
  return [head, Array<string>(width).fill('---'), ...body].map(write).join('\n')
}

function readRows(table: HTMLTableElement): string[][] {
  for (const lineBreak of table.querySelectorAll('br')) lineBreak.replaceWith(' ')
  /** For each column, the first row that no cell above reaches into. */
  const freeFromRow: number[] = []
  const rows = [...table.querySelectorAll('tr')].map((row, rowIndex) => {
    const texts: string[] = []
    for (const cell of row.querySelectorAll<HTMLTableCellElement>('th, td')) {
      while ((freeFromRow[texts.length] ?? 0) > rowIndex) texts.push('')
      for (let part = 0; part < Math.min(cell.colSpan, MAX_COLUMN_SPAN); part++) {
        freeFromRow[texts.length] = rowIndex + cell.rowSpan
        texts.push(part ? '' : textOfCell(cell))
      }
    }
    return texts
  })
  return rows.filter((texts) => texts.length)
}

const textOfCell = ({ textContent }: Element) =>
  (textContent ?? '').replace(/\s+/g, ' ').trim().replaceAll('|', '\\|')

// Writes the two files from which the reading view shows a converted document and finds its items in the PDF.
import { escape as escapeHtml } from 'es-toolkit'
import { isUnspaced } from '../../base/line-joint'
import { escapeText, paragraphMarkdown } from './inline-markdown'
import type { ConvertedPage, Item } from './items'
import { entryMarkdown, headingMarkdown, itemMarkdown } from './markdown'

export const toContentList = (pages: readonly ConvertedPage[]) =>
  pages.flatMap(({ index, items }) =>
    items.map((item) => ({ ...fieldsOf(item), bbox: item.box, page_idx: index })),
  )

/** Block n of a page is item n of that page. The view adds no space between lines, so each line ends with one. */
export const toLayout = (pages: readonly ConvertedPage[]) => ({
  pdf_info: pages.map(({ index, size, items }) => ({
    page_idx: index,
    page_size: size,
    para_blocks: items.map((item) => ({
      type: fieldsOf(item).type,
      bbox: item.box,
      lines: item.lines.length
        ? item.lines.map(({ box, text }) => ({ bbox: box, spans: [{ content: withLineEnd(text) }] }))
        : [{ bbox: item.box, spans: [] }],
    })),
  })),
})

const withLineEnd = (text: string) => (isUnspaced(text.at(-1) ?? '') ? text : `${text} `)

/** The view renders texts as Markdown, so they are escaped here too. */
function fieldsOf(item: Item) {
  const caption = 'caption' in item && item.caption ? [paragraphMarkdown(item.caption)] : []
  switch (item.type) {
    case 'heading':
      return { type: 'text', text: headingMarkdown(item.spans), text_level: item.level }
    // The view translates only texts, so entries of lists and footnotes are texts of their own.
    case 'paragraph':
    case 'listItem':
    case 'footnote':
      return { type: 'text', text: itemMarkdown(item) }
    case 'pageNumber':
      return { type: 'page_number', text: paragraphMarkdown(item.spans) }
    case 'references':
      return { type: 'list', sub_type: 'ref_text', list_items: item.entries.map(entryMarkdown) }
    case 'code':
      return { type: 'code', code_body: item.code, code_caption: [] }
    case 'formula':
      return { type: 'equation', img_path: item.picture }
    case 'figure':
      return { type: 'image', img_path: item.picture, image_caption: caption, image_footnote: [] }
    case 'table':
      return {
        type: 'table',
        img_path: item.picture,
        table_caption: caption,
        table_footnote: [],
        table_body: item.cells && tableHtml(item.cells),
        // Readers see the picture, and the search finds its words.
        text: item.text,
      }
  }
}

/** The view turns the table into Markdown, so its cells are escaped twice. */
function tableHtml(rows: string[][]): string {
  const row = (cells: string[]) =>
    `<tr>${cells.map((cell) => `<td>${escapeHtml(escapeText(cell))}</td>`).join('')}</tr>`
  return `<table>${rows.map(row).join('')}</table>`
}

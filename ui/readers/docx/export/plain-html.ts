// Converts the pages, as they are shown, to HTML for the host's DOCX writer. The writer reads tags and a few inline
// styles but no classes, and takes white space between blocks for an empty paragraph.
import { countBy, maxBy, sumBy } from 'es-toolkit'
import { TRANSLATED_CLASS } from '../doc-paragraphs'
import type { DocStructure, RenderedDocx } from '../render-docx'
import { type BodyFont, fontOf, hexColor, inlineHtml, pixels, styleAttribute } from './inline-html'
import { ListNesting, ListNumbers } from './lists'

const PAGE_BREAK = '<div class="page-break" style="page-break-after:always"></div>'
const MAX_BUSY_MS = 30 // Converting a long document takes seconds, in which the window should respond.
const MAX_HEADING_LEVEL = 6
const MAX_FONT_SAMPLES = 200
const TEXT_WIDTH_PX = 576 // between the margins that the writer gives its pages
/** What the writer puts beside the text of each cell, and a little more for fonts that are wider in Word. */
const CELL_MARGINS_PX = 28
const ALIGNMENTS = new Set(['center', 'right', 'justify'])

export async function toPlainHtml({ wrapper, ...structure }: RenderedDocx): Promise<string> {
  const bodyFont = findBodyFont(wrapper)
  const converter = new BlockConverter(structure, bodyFont)
  const pages: string[] = []
  for (const page of wrapper.children) pages.push(await converter.childrenOf(page))
  const look = styleAttribute({ 'font-size': bodyFont?.size, 'font-family': bodyFont?.family })
  return `<body${look}>${pages.join(PAGE_BREAK)}</body>`
}

/** The font in which most paragraphs begin. */
function findBodyFont(wrapper: Element): BodyFont | undefined {
  const starts = [...wrapper.querySelectorAll('p > span:first-of-type')]
  const step = Math.ceil(starts.length / MAX_FONT_SAMPLES)
  const fonts = starts
    .filter((_, index) => index % step === 0)
    .map((start) => fontOf(getComputedStyle(start)))
  const keyOf = ({ size, family }: BodyFont) => `${size} ${family}`
  const counts = countBy(fonts, keyOf)
  return maxBy(fonts, (font) => counts[keyOf(font)] ?? 0)
}

class BlockConverter {
  readonly #structure: DocStructure
  readonly #numbers: ListNumbers
  readonly #bodyFont: BodyFont | undefined
  #busySince = performance.now()

  constructor(structure: DocStructure, bodyFont: BodyFont | undefined) {
    this.#structure = structure
    this.#bodyFont = bodyFont
    this.#numbers = new ListNumbers(structure.numberings)
  }

  async childrenOf(parent: Element): Promise<string> {
    const lists = new ListNesting()
    let html = ''
    for (const child of parent.children) {
      await this.#yieldWhenBusy()
      const style = getComputedStyle(child)
      if (style.display === 'none') continue
      html += child.matches('p, .docx-footer')
        ? await this.#paragraph(child, style, lists)
        : lists.closeAll() + (await this.#container(child))
    }
    return html + lists.closeAll()
  }

  async #container(element: Element): Promise<string> {
    if (element.localName === 'table') return this.#table(element as HTMLTableElement)
    const html = await this.childrenOf(element)
    // The renderer uses list tags only for footnotes.
    return element.matches('ol, li') ? `<${element.localName}>${html}</${element.localName}>` : html
  }

  async #paragraph(paragraph: Element, style: CSSStyleDeclaration, lists: ListNesting): Promise<string> {
    const headingLevel = findByClass(paragraph, this.#structure.headingLevels)
    const numbering = findByClass(paragraph, this.#structure.numberings)
    const item = numbering && this.#numbers.next(numbering)
    const isListItem = item && !headingLevel
    const indentation = pixels(style.marginLeft) + pixels(style.paddingLeft)
    const attribute = styleAttribute({
      'text-align': alignmentOf(style),
      'margin-left': !isListItem && indentation > 0 && `${indentation}px`,
    })
    const tag = headingLevel ? `h${Math.min(headingLevel, MAX_HEADING_LEVEL)}` : 'p'
    const translation = paragraph.querySelector(`:scope > .${TRANSLATED_CLASS}`)
    // An HTML heading cannot be an item of a list, so its number becomes text.
    const prefix = item && headingLevel ? `${item.label} ` : ''
    const bodyFont = this.#bodyFont
    const content = await inlineHtml(paragraph, {
      prefix,
      without: translation,
      bodyFont: headingLevel ? undefined : bodyFont,
    })
    let html = `<${tag}${attribute}>${content}</${tag}>`
    if (translation) html += `<p${attribute}>${await inlineHtml(translation, { bodyFont })}</p>`
    return (isListItem ? lists.openItem(item) : lists.closeAll()) + html
  }

  async #table(table: HTMLTableElement): Promise<string> {
    const { offsetWidth } = table
    const widthShare = Math.min(offsetWidth, TEXT_WIDTH_PX) / offsetWidth
    // A table that is only as wide as its text has to grow by these margins, or its words would be cut in two.
    const columns = Math.max(
      ...[...table.rows].map(({ cells }) => sumBy([...cells], ({ colSpan }) => colSpan)),
    )
    const margins = Math.min(CELL_MARGINS_PX, Math.max(0, TEXT_WIDTH_PX - offsetWidth) / columns)
    let rows = ''
    let hasBorders = hasBorder(getComputedStyle(table))
    for (const row of table.rows) {
      let cells = ''
      for (const cell of row.cells) {
        const style = getComputedStyle(cell)
        if (style.display === 'none') continue // It is merged into the cell above.
        hasBorders ||= hasBorder(style)
        const spans = spanAttribute('colspan', cell.colSpan) + spanAttribute('rowspan', cell.rowSpan)
        const look = styleAttribute({
          'background-color': hexColor(style.backgroundColor),
          width: widthShare > 0 && `${Math.round(cell.offsetWidth * widthShare + cell.colSpan * margins)}px`,
        })
        cells += `<td${spans}${look}>${await this.childrenOf(cell)}</td>`
      }
      rows += `<tr>${cells}</tr>`
    }
    return `<table${hasBorders ? ' border="1" style="border-collapse:collapse"' : ''}>${rows}</table>`
  }

  async #yieldWhenBusy() {
    if (performance.now() - this.#busySince < MAX_BUSY_MS) return
    await scheduler.yield()
    this.#busySince = performance.now()
  }
}

/** Returns undefined for the left side, where the writer puts text by itself. It knows no text from right to left. */
function alignmentOf({ textAlign, direction }: CSSStyleDeclaration): string | undefined {
  if (textAlign === (direction === 'rtl' ? 'start' : 'end')) return 'right'
  return ALIGNMENTS.has(textAlign) ? textAlign : undefined
}

const findByClass = <T>({ classList }: Element, byClass: Map<string, T>): T | undefined =>
  [...classList].map((name) => byClass.get(name)).find(Boolean)

const hasBorder = ({ borderTopWidth, borderLeftWidth }: CSSStyleDeclaration) =>
  pixels(borderTopWidth) > 0 || pixels(borderLeftWidth) > 0

const spanAttribute = (name: string, count: number) => (count > 1 ? ` ${name}="${count}"` : '')

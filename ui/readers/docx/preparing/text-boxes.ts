// Places text boxes before the paragraph that they belong to, or behind it if it begins a page. The renderer leaves out those in groups and rectangles, and
// draws others over the text, whose lines are not where they are on paper.
import { elementsOf, wordAttribute, wordElement } from './word-elements'

export function placeTextBoxes(source: Document) {
  const lastBehind = new Map<Element, Element>()
  for (const content of elementsOf(source, 'txbxContent')) {
    const shape = content.parentElement?.parentElement
    const paragraph = shape?.closest('p')
    if (!shape || !paragraph) continue
    // White text would be invisible without the background of its box.
    const fill = /^#?(\w+)/.exec(shape.getAttribute('fillcolor') ?? '')?.[1]
    const shading = fill ? [wordElement(source, 'shd', { fill })] : []
    const cell = wordElement(source, 'tc', {}, wordElement(source, 'tcPr', {}, ...shading))
    cell.append(...content.childNodes)
    const box = wordElement(source, 'tbl', {}, wordElement(source, 'tr', {}, cell))
    if (isBehindPageBreak(shape, paragraph)) {
      const place = lastBehind.get(paragraph) ?? paragraph
      place.after(box)
      lastBehind.set(paragraph, box)
    } else paragraph.before(box)
    const drawing = shape.closest('drawing')
    shape.remove()
    // An empty drawing would leave a gap of its size.
    if (!drawing?.getElementsByTagNameNS('*', 'pic').length) drawing?.remove()
  }
}

const isBehindPageBreak = (shape: Element, paragraph: Element): boolean =>
  [...paragraph.querySelectorAll('pageBreakBefore, lastRenderedPageBreak, br')].some(
    (one) =>
      (one.localName !== 'br' || wordAttribute(one, 'type') === 'page') &&
      Boolean(shape.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_PRECEDING),
  )

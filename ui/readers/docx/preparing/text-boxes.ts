// Places text boxes before the paragraph that they belong to. The renderer leaves out those in groups and rectangles, and
// draws others over the text, whose lines are not where they are on paper.
import { elementsOf, wordElement } from './word-elements'

export function placeTextBoxes(source: Document) {
  for (const content of elementsOf(source, 'txbxContent')) {
    const shape = content.parentElement?.parentElement
    const paragraph = shape?.closest('p')
    if (!shape || !paragraph) continue
    // White text would be invisible without the background of its box.
    const fill = /^#?(\w+)/.exec(shape.getAttribute('fillcolor') ?? '')?.[1]
    const shading = fill ? [wordElement(source, 'shd', { fill })] : []
    const cell = wordElement(source, 'tc', {}, wordElement(source, 'tcPr', {}, ...shading))
    cell.append(...content.childNodes)
    paragraph.before(wordElement(source, 'tbl', {}, wordElement(source, 'tr', {}, cell)))
    const drawing = shape.closest('drawing')
    shape.remove()
    // An empty drawing would leave a gap of its size.
    if (!drawing?.getElementsByTagNameNS('*', 'pic').length) drawing?.remove()
  }
}

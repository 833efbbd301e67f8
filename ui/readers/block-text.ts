// The text of a block as it is sent to be translated, and the way back. Formulas and links stay as they are: the text has
// marks for them, and the translation gets copies of them in the places of its marks.
import { collapseSpace } from '../../base/cut-text'
import { markOf, marksIn, mendMarks } from '../../base/translation/marks'
import { isApart } from './text-blocks'

interface Mark {
  element: Element
  /** A link with words has a mark at each end, so that the words between them are translated. */
  role: 'whole' | 'start' | 'end'
}

interface MarkedText {
  text: string
  marks: Mark[]
  /** The link that contains the whole text, which then has no marks for it. */
  link?: Element
}

const MARK_OR_TEXT = /(\{v\d+\})/
const LETTER = /\p{L}/u

/** Returns an empty text if there is nothing to translate beside formulas and numbers of notes. */
export function blockText(block: Element): string {
  const { text, marks } = readMarkedText(block)
  return marks.length && !LETTER.test(text.replaceAll(/\{v\d+\}/g, '')) ? '' : text
}

interface LinkCopy {
  copy: Element
  /** The element in the copy for its text. */
  place: Element
}

interface TranslationOptions {
  /** True if the original is hidden. Formulas and notes that the translation has lost are then added at its end. */
  isAlone: boolean
}

/** Returns the translation of a block as nodes to insert. It is text, whatever characters it contains. */
export function buildTranslation(block: Element, translation: string, { isAlone }: TranslationOptions) {
  const { marks } = readMarkedText(block)
  const content = block.ownerDocument.createDocumentFragment()
  const pieces = mendMarks(translation).split(MARK_OR_TEXT)
  let target: DocumentFragment | Element = content
  for (const [index, piece] of pieces.entries()) {
    const mark = marks.find((_, position) => piece === markOf(position + 1))
    if (mark?.role === 'whole') target.append(copyOf(mark.element))
    else if (mark) {
      const end = markOf(
        marks.findIndex(({ element, role }) => element === mark.element && role === 'end') + 1,
      )
      const isOpened = mark.role === 'start' && pieces.includes(end, index)
      const link = isOpened && copyEmptyLink(mark.element)
      if (link) content.append(link.copy)
      target = link ? link.place : content
    } else if (!marksIn(piece).length || block.textContent.includes(piece)) target.append(piece)
  }
  const lost = marks.filter(({ role }, index) => role === 'whole' && !pieces.includes(markOf(index + 1)))
  if (isAlone) content.append(...lost.flatMap(({ element }) => [' ', copyOf(element)]))
  return content
}

/** Returns an empty copy of the link that contains all words of the block, if there is one. */
export function copyWholeLink(block: Element): LinkCopy | undefined {
  const { link } = readMarkedText(block)
  return link && copyEmptyLink(link)
}

function readMarkedText(block: Element): MarkedText {
  const marks: Mark[] = []
  const mark = (element: Element, role: Mark['role']) => markOf(marks.push({ element, role }))
  const read = (parent: Element): string => [...parent.childNodes].map(readNode).join('')
  const readNode = (node: Node): string => {
    if (node.nodeType !== Node.ELEMENT_NODE)
      return node.nodeType === Node.COMMENT_NODE ? '' : (node.nodeValue ?? '')
    const element = node as Element
    if (element.matches('rt, rp') || isApart(element, block)) return ''
    if (element.matches('br')) return '\n'
    if (element.matches('math')) return mark(element, 'whole')
    if (!element.matches('a[href]') || !element.textContent.trim()) return read(element)
    if (!LETTER.test(element.textContent)) return mark(element, 'whole')
    return mark(element, 'start') + read(element) + mark(element, 'end')
  }
  const text = collapseSpace(read(block))
  const [first, last] = marks
  const isWholeLink =
    marks.length === 2 && first?.role === 'start' && text.startsWith(markOf(1)) && text.endsWith(markOf(2))
  return isWholeLink
    ? { text: text.slice(markOf(1).length, -markOf(2).length).trim(), marks: [], link: last?.element }
    : { text, marks }
}

/** Keeps the elements that give all of the link's text its look. */
function copyEmptyLink(link: Element): LinkCopy {
  const copy = copyOf(link)
  let place = copy
  while (place.firstElementChild && place.firstElementChild.textContent === copy.textContent)
    place = place.firstElementChild
  place.replaceChildren()
  return { copy, place }
}

/** An id may occur only once in a document. */
function copyOf(element: Element): Element {
  const copy = element.cloneNode(true) as Element
  for (const part of [copy, ...copy.querySelectorAll('[id]')]) part.removeAttribute('id')
  return copy
}

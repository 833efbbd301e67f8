// Finds the elements of a book or a Word file that are translated one by one.

const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6']
const BLOCK_SELECTOR = [...HEADINGS, 'p', 'div', 'li', 'blockquote'].join()
const CONTAINER_TAGS = new Set(['div', 'li'])
const BLOCK_CHILD_TAGS = new Set([
  ...[...HEADINGS, 'div', 'p', 'ul', 'ol', 'li', 'blockquote'],
  ...['article', 'section', 'header', 'footer', 'nav', 'aside', 'form'],
])

/** The text of these elements is translated apart from that around them. */
const PART_SELECTOR = [
  ...[BLOCK_SELECTOR, 'td', 'th', 'dt', 'dd', 'caption', 'figcaption', 'summary', 'address', 'figure'],
  ...['article', 'section', 'header', 'footer', 'aside', 'main', 'center'],
].join()
const UNTRANSLATED_SELECTOR = 'pre, svg, script, style'

const LETTER = /\p{L}/u

/** The colour of a translation beside its original in exported files. */
export const TRANSLATION_COLOR = '#64748b'

/**
 * Returns the blocks whose translations are stored by position. First come those that earlier versions translated, so
 * that their translations still belong to the same blocks; then all others that have words of their own, such as the
 * cells of a table.
 */
export function findTextBlocks(root: Element): HTMLElement[] {
  const earlier = findEarlierBlocks(root)
  const known = new Set(earlier)
  const others = [...root.querySelectorAll<HTMLElement>(PART_SELECTOR)].filter(
    (element) => !known.has(element) && ownTextNodes(element).some(({ data }) => LETTER.test(data)),
  )
  return [...earlier, ...others]
}

/**
 * Returns the blocks that all versions translate, in document order. Blocks can be nested: a quotation counts, and so
 * does each paragraph in it. The rule does not depend on the layout, so that it finds the same blocks in stored markup
 * and in a drawn document, whatever its styles hide. A change of the rule would hide stored translations.
 */
export const findEarlierBlocks = (root: Element): HTMLElement[] =>
  [...root.querySelectorAll<HTMLElement>(BLOCK_SELECTOR)].filter(
    (element) => !isContainer(element) && element.textContent.trim() !== '',
  )

/** Returns whether the element, which lies in the block, is not translated together with it. */
export const isApart = (element: Element, block: Element): boolean =>
  element.matches(UNTRANSLATED_SELECTOR) || (!isQuotation(block) && element.matches(PART_SELECTOR))

/** Returns the text nodes that the translation of the block stands for. */
export const ownTextNodes = (block: Element): Text[] => textNodesIn(block, block)

/** Returns the child of the block in front of which its translation belongs, or null if it belongs at the end. */
export function findTranslationPlace(block: Element): Element | null {
  if (isQuotation(block)) return null
  const [first] = ownTextNodes(block).filter(({ data }) => data.trim())
  const isBehindText = (child: Element) =>
    first && child.compareDocumentPosition(first) === Node.DOCUMENT_POSITION_PRECEDING
  const holdsOthers = (child: Element) =>
    child.matches(`pre, ${PART_SELECTOR}`) || child.querySelector(PART_SELECTOR) !== null
  return [...block.children].find((child) => isBehindText(child) && holdsOthers(child)) ?? null
}

const textNodesIn = (parent: Element, block: Element): Text[] =>
  [...parent.childNodes].flatMap((node) => {
    if (node.nodeType !== Node.ELEMENT_NODE) return 'data' in node && isText(node) ? [node] : []
    return isApart(node as Element, block) ? [] : textNodesIn(node as Element, block)
  })

const isText = (node: Node): node is Text =>
  node.nodeType === Node.TEXT_NODE || node.nodeType === Node.CDATA_SECTION_NODE

const isQuotation = (block: Element) => tagOf(block) === 'blockquote'

const isContainer = (element: Element) => CONTAINER_TAGS.has(tagOf(element)) && hasBlockChildren(element)

const hasBlockChildren = ({ children }: Element) =>
  [...children].some((child) => BLOCK_CHILD_TAGS.has(tagOf(child)))

const tagOf = ({ localName }: Element) => localName.toLowerCase()

import { collapseSpace } from '../../base/cut-text'

// Finds the elements of a book or a Word file that are translated one by one. Stored translations are matched with
// these blocks by position or by text, so a change of this rule would hide them.

const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6']
const BLOCK_SELECTOR = [...HEADINGS, 'p', 'div', 'li', 'blockquote'].join()
const CONTAINER_TAGS = new Set(['div', 'li'])
const BLOCK_CHILD_TAGS = new Set([
  ...[...HEADINGS, 'div', 'p', 'ul', 'ol', 'li', 'blockquote'],
  ...['article', 'section', 'header', 'footer', 'nav', 'aside', 'form'],
])

/** The colour of a translation beside its original in exported files. */
export const TRANSLATION_COLOR = '#64748b'

/**
 * Returns the blocks in document order. Blocks can be nested: a quotation counts, and so does each paragraph in it. The
 * rule does not depend on the layout, so that it finds the same blocks in stored markup and in a drawn document,
 * whatever its styles hide.
 */
export const findTextBlocks = (root: Element): HTMLElement[] =>
  [...root.querySelectorAll<HTMLElement>(BLOCK_SELECTOR)].filter(
    (element) => !isContainer(element) && element.textContent.trim() !== '',
  )

/** The text of a block as it is sent to be translated. */
export const blockText = (block: Element): string => collapseSpace(block.textContent)

const isContainer = (element: Element) => CONTAINER_TAGS.has(tagOf(element)) && hasBlockChildren(element)

const hasBlockChildren = ({ children }: Element) =>
  [...children].some((child) => BLOCK_CHILD_TAGS.has(tagOf(child)))

const tagOf = ({ localName }: Element) => localName.toLowerCase()

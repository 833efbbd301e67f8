// Creates a chapter for the exported copy, with the translation behind the text of each block.
import { buildTranslation } from '../../block-text'
import { findTextBlocks, findTranslationPlace, TRANSLATION_COLOR } from '../../text-blocks'
import { parseChapter, XHTML } from '../book/parse-chapter'

const NOT_ALLOWED_IN_XML = /[^\t\n\r\x20-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu

/** Blocks beyond the end of `texts` stay as they are. */
export function toBilingualChapter(markup: string, texts: string[]): string {
  const chapter = parseChapter(markup)
  for (const [index, block] of findTextBlocks(chapter.body).entries()) {
    const text = texts[index]?.replace(NOT_ALLOWED_IN_XML, '')
    if (!text) continue
    const parent = placeFor(block)
    const takesBlocks = parent.matches('div, li, blockquote, dd, td, th, figcaption')
    const translation = chapter.createElementNS(XHTML, takesBlocks ? 'div' : 'span')
    translation.setAttribute('style', `${takesBlocks ? '' : 'display:block;'}color:${TRANSLATION_COLOR}`)
    translation.append(buildTranslation(block, text, { isAlone: false }))
    parent.insertBefore(translation, findTranslationPlace(parent))
  }
  return new XMLSerializer().serializeToString(chapter)
}

/**
 * Returns the element that gets the translation of a block. An item of a navigation list may contain only its link, and
 * a group of a definition list only its terms.
 */
function placeFor(block: Element): Element {
  const place = block.matches('nav li') ? block.firstElementChild : block.lastElementChild
  return (block.matches('nav li, dl > div') && place) || block
}

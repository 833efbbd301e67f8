// Replaces blocks by their translations, and restores the originals.
import { BLOCK_ID_ATTRIBUTE } from './blocks'
import { removeWrappers } from './loose-text'
import { pageState } from './page-state'
import { buildTranslatedNodes } from './translated-markup'
import type { WebPageTranslation } from './types'

const ORIGINAL_ATTRIBUTE = 'data-sivu-original-html'

/** Returns the number of translated elements. */
export function applyBlockTranslations(items: (Partial<WebPageTranslation> | null)[]): number {
  const texts = new Map<string | null, string>()
  for (const item of items) {
    if (item?.blockId && typeof item.text === 'string') texts.set(item.blockId, item.text)
  }
  pageState.__sivuOriginalNodes ??= new Map()
  const originals = pageState.__sivuOriginalNodes

  // All changes are prepared first, so that a failure leaves the page unchanged.
  const changes = [...document.querySelectorAll(`[${BLOCK_ID_ATTRIBUTE}]`)].flatMap((block) => {
    const text = texts.get(block.getAttribute(BLOCK_ID_ATTRIBUTE))
    if (!text || (!originals.has(block) && hasChangedSinceCollection(block))) return []
    const original = originals.get(block) ?? [...block.childNodes]
    return { block, original, translated: buildTranslatedNodes(text, original) }
  })
  for (const { block, original, translated } of changes) {
    if (!originals.has(block)) block.setAttribute(ORIGINAL_ATTRIBUTE, block.innerHTML)
    originals.set(block, original)
    block.replaceChildren(translated)
  }
  return changes.length
}

/** Returns the number of blocks in the page that were translated. */
export function restoreOriginalBlocks(): number {
  const originals = [...(pageState.__sivuOriginalNodes ?? [])]
  const shownCount = originals.filter(([block]) => block.isConnected).length
  for (const [block, nodes] of originals) {
    block.replaceChildren(...nodes)
    block.removeAttribute(ORIGINAL_ATTRIBUTE)
  }
  pageState.__sivuOriginalNodes?.clear()
  removeWrappers()
  return shownCount
}

/** Sites that change their content without a new document reuse elements for other text. */
const hasChangedSinceCollection = (block: Element) =>
  pageState.__sivuCollectedTexts?.get(block) !== block.textContent

// Replaces blocks by their translations, and restores the originals.
import { BLOCK_ID_ATTRIBUTE } from './blocks'
import { WRAPPER_TAG } from './dom'
import { removeWrappers } from './loose-text'
import { pageState } from './page-state'
import { collectTextNodes } from './text-nodes'
import { buildTranslatedNodes } from './translated-markup'
import type { WebPageTranslation } from './types'

const ORIGINAL_ATTRIBUTE = 'data-sivu-original-html'

/** Returns the number of translated elements. */
export function applyBlockTranslations(items: (Partial<WebPageTranslation> | null)[]): number {
  const texts = new Map<string | null, string>()
  for (const item of items) {
    if (item?.blockId && typeof item.text === 'string') texts.set(item.blockId, item.text)
  }
  pageState.__sivuTranslatedBlocks ??= new Map()
  const translatedBlocks = pageState.__sivuTranslatedBlocks

  // All changes are prepared first, so that a failure leaves the page unchanged.
  const changes = [...document.querySelectorAll(`[${BLOCK_ID_ATTRIBUTE}]`)].flatMap((block) => {
    const text = texts.get(block.getAttribute(BLOCK_ID_ATTRIBUTE))
    const original = translatedBlocks.get(block)?.original
    if (!text || (!original && hasChangedSinceCollection(block))) return []
    return { block, original, nodes: buildTranslatedNodes(text, [...(original ?? block).childNodes]) }
  })
  for (const { block, nodes, original = takeOriginal(block) } of changes) {
    const translated = [...nodes.childNodes]
    block.replaceChildren(nodes)
    const texts = new Map(collectTextNodes(block).map((text) => [text, text.data]))
    translatedBlocks.set(block, { original, translated, translatedText: textOf(translated), texts })
  }
  observeOriginals()
  return changes.length
}

/** Returns the number of blocks in the page that were translated. */
export function restoreOriginalBlocks(): number {
  const blocks = [...(pageState.__sivuTranslatedBlocks?.keys() ?? [])]
  const shownCount = blocks.filter((block) => block.isConnected).length
  for (const block of blocks) restoreBlock(block)
  removeWrappers()
  return shownCount
}

/** Sites that change their content without a new document reuse elements for other text. */
const hasChangedSinceCollection = (block: Element) =>
  pageState.__sivuCollectedTexts?.get(block) !== block.textContent

function takeOriginal(block: Element): Element {
  block.setAttribute(ORIGINAL_ATTRIBUTE, block.innerHTML)
  const original = document.createElement(WRAPPER_TAG)
  original.append(...block.childNodes)
  return original
}

/** Shows a block's own text again as soon as the site changes it, since the translation would hide the change. */
function observeOriginals() {
  pageState.__sivuOriginalsObserver?.disconnect()
  const observer = new MutationObserver((changes) => {
    const changed = new Set(changes.map(({ target }) => target.getRootNode()))
    for (const [block, { original }] of pageState.__sivuTranslatedBlocks ?? [])
      if (changed.has(original)) restoreBlock(block)
  })
  for (const { original } of pageState.__sivuTranslatedBlocks?.values() ?? [])
    observer.observe(original, { childList: true, characterData: true, subtree: true })
  pageState.__sivuOriginalsObserver = observer
}

function restoreBlock(block: Element) {
  const { original, translated, translatedText, texts } = pageState.__sivuTranslatedBlocks?.get(block) ?? {}
  pageState.__sivuTranslatedBlocks?.delete(block)
  block.removeAttribute(ORIGINAL_ATTRIBUTE)
  if (!original || !translated || !texts) return
  // The site may have added something behind the translation. Marks that are drawn in it replace its nodes.
  const isInPlace = translated.every((node) => node.parentNode === block)
  const shown = isInPlace ? translated : [...block.childNodes]
  // The site may have written a new text over the translation, or only changed a number in it.
  const isTranslated = [...texts].some(([text, data]) => block.contains(text) && text.data === data)
  if (!isTranslated && textOf(shown) !== translatedText) return
  block.prepend(...original.childNodes)
  for (const node of shown) node.remove()
}

const textOf = (nodes: Node[]) => nodes.map((node) => node.textContent).join('')

import type { SelectionRange } from '../../../../../base/pdf/types'

/**
 * Selects the same text in the viewer's text layer, where the browser and other programs look for it. Apart from
 * spaces, the layer has the characters of a page in the same order as the page's data. Only within lines of Arabic and
 * Hebrew the order can differ.
 */
export function setTextLayerSelection(window: Window, ranges: readonly SelectionRange[]) {
  const [first, last] = [ranges[0], ranges.at(-1)]
  if (!first || !last) return
  const start = placeOf(window, first, Math.min(first.anchorOffset, first.headOffset))
  const end = placeOf(window, last, Math.max(last.anchorOffset, last.headOffset))
  if (start && end) window.getSelection()?.setBaseAndExtent(start.node, start.offset, end.node, end.offset)
}

function placeOf(window: Window, { position }: SelectionRange, offset: number) {
  const page = window.document.querySelector(`.page[data-page-number="${position.pageIndex + 1}"]`)
  const textLayer = page?.querySelector('.textLayer')
  return textLayer && getNodeOffset(textLayer, offset)
}

/** Accents that are characters of their own in the text layer, but parts of their letters in the page's data. */
const LOOSE_ACCENT = /[¨´ˆ˜¯˘˙˚˝ˇ¸˛]/

/** Returns the text node with the n-th character, not counting spaces, and the offset of the character in it. */
export function getNodeOffset(element: Element, count: number): { node: Node; offset: number } | undefined {
  const SHOW_TEXT = 4
  const texts = element.ownerDocument.createTreeWalker(element, SHOW_TEXT)
  let passed = 0
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const text = node.nodeValue ?? ''
    let offset = 0
    for (const char of text) {
      if (char.trim() && !LOOSE_ACCENT.test(char)) {
        if (passed === count) return { node, offset }
        passed++
      }
      offset += char.length
    }
    if (passed === count && text.trim()) return { node, offset: text.length }
  }
  return undefined
}

// Inserts a translation into a drawn chapter and removes it again. The chapter's own nodes never move, so that the CFIs
// of annotations and of the reading position mean the same in every reading mode.
import type { ReadingMode } from '../../../translation'
import { BLOCK_ATTRIBUTE } from '../book/chapter-page'

const BLOCKS = `[${BLOCK_ATTRIBUTE}]`
const TRANSLATION_CLASS = 'translated-item'

interface Applied {
  mode: ReadingMode
  texts: string[]
  added: Element[]
  emptied: Map<Text, string>
}

const applied = new WeakMap<Document, Applied>()

/**
 * Shows the chapter in the given mode. A translation is not shown if its number of texts differs from the number of
 * blocks. Returns whether anything has changed.
 */
export function applyChapterReadingMode(
  content: Document,
  mode: ReadingMode,
  texts: string[] | undefined,
): boolean {
  const blocks = [...content.querySelectorAll<HTMLElement>(BLOCKS)]
  const isWanted = mode !== 'original' && texts?.length === blocks.length && blocks.length > 0
  const before = applied.get(content)
  const isSame =
    isWanted && before?.mode === mode && before.texts.every((text, index) => text === texts[index])
  if (isSame || (!isWanted && !before)) return false
  if (before) restore(content, blocks, before)
  if (isWanted) translate(content, blocks, { mode, texts, added: [], emptied: new Map() })
  return true
}

/** Returns whether the chapter shows only its translation. */
export const isReplaced = (content: Document) => applied.get(content)?.mode === 'translated'

export const isInTranslation = (node: Node) =>
  Boolean(node.parentElement?.matches(`.original-item > .${TRANSLATION_CLASS}`))

function translate(content: Document, blocks: HTMLElement[], state: Applied) {
  const replaces = state.mode === 'translated'
  for (const block of blocks) {
    // Of nested blocks only one level may replace the text: the outer if it has words of its own, else the inner.
    if (replaces && (block.closest('[data-replaced]') || !hasOwnText(block))) continue
    if (replaces) {
      block.toggleAttribute('data-replaced', true)
      for (const node of textNodesOf(block)) {
        state.emptied.set(node, node.data)
        node.data = ''
      }
    }
    const translation = content.createElement('span')
    translation.className = TRANSLATION_CLASS
    translation.dir = 'auto'
    translation.textContent = state.texts[Number(block.getAttribute(BLOCK_ATTRIBUTE))] ?? ''
    block.classList.add('original-item')
    block.append(translation)
    state.added.push(translation)
  }
  applied.set(content, state)
}

function restore(content: Document, blocks: HTMLElement[], { added, emptied }: Applied) {
  for (const translation of added) translation.remove()
  for (const [node, text] of emptied) node.data = text
  for (const block of blocks) {
    block.classList.remove('original-item')
    block.removeAttribute('data-replaced')
  }
  applied.delete(content)
}

const hasOwnText = (block: Element) =>
  textNodesOf(block).some((node) => node.data.trim() && node.parentElement?.closest(BLOCKS) === block)

/** Returns the text nodes of a block, without the labels of drawings, which stay as they are. */
function textNodesOf(block: Element): Text[] {
  const walker = block.ownerDocument.createTreeWalker(block, NodeFilter.SHOW_TEXT)
  const nodes: Text[] = []
  while (walker.nextNode()) nodes.push(walker.currentNode as Text)
  return nodes.filter((node) => !node.parentElement?.closest('svg, style'))
}

// Inserts a translation into a drawn chapter and removes it again. The chapter's own nodes never move, so that the CFIs
// of annotations and of the reading position mean the same in every reading mode.
import type { ReadingMode } from '../../../translation'
import { buildTranslation, copyWholeLink } from '../../block-text'
import { findTranslationPlace, ownTextNodes } from '../../text-blocks'
import { ADDED_BLOCK_ATTRIBUTE, BLOCK_ATTRIBUTE } from '../book/chapter-page'

const BLOCKS = `[${BLOCK_ATTRIBUTE}]`
const TRANSLATION_CLASS = 'translated-item'
const TRANSLATION_SELECTOR = `.original-item > .${TRANSLATION_CLASS}`
const PICTURES = 'img, svg, video'

interface Applied {
  mode: ReadingMode
  texts: string[]
  /** The tag of the language of the texts. */
  language: string
  added: Element[]
  emptied: Map<Text, string>
  hidden: Element[]
}

const applied = new WeakMap<Document, Applied>()

/**
 * Shows the chapter in the given mode. A translation is not shown if its number of texts is not that of the blocks, with
 * or without those that earlier versions left out. Returns whether anything has changed.
 */
export function applyChapterReadingMode(
  content: Document,
  mode: ReadingMode,
  texts: string[] | undefined,
  language = '',
): boolean {
  const blocks = [...content.querySelectorAll<HTMLElement>(BLOCKS)]
  const earlierCount = blocks.filter((block) => !block.hasAttribute(ADDED_BLOCK_ATTRIBUTE)).length
  const isWanted =
    mode !== 'original' && texts !== undefined && [blocks.length, earlierCount].includes(texts.length || -1)
  const before = applied.get(content)
  const isSame =
    isWanted &&
    before?.mode === mode &&
    before.texts.length === texts.length &&
    before.texts.every((text, index) => text === texts[index])
  if (isSame || (!isWanted && !before)) return false
  if (before) restore(content, blocks, before)
  if (isWanted)
    translate(content, blocks, { mode, texts, language, added: [], emptied: new Map(), hidden: [] })
  return true
}

/** Returns whether the chapter shows only its translation. */
export const isReplaced = (content: Document) => applied.get(content)?.mode === 'translated'

export const hasTranslation = (block: Element) => block.classList.contains('original-item')
export const isTranslation = (element: Element) => element.matches(TRANSLATION_SELECTOR)
export const isInTranslation = (node: Node) => Boolean(node.parentElement?.closest(TRANSLATION_SELECTOR))

function translate(content: Document, blocks: HTMLElement[], state: Applied) {
  const isAlone = state.mode === 'translated'
  for (const block of blocks) {
    const text = state.texts[Number(block.getAttribute(BLOCK_ATTRIBUTE))]
    if (!text) continue
    // Of a quotation and its paragraphs only one level may replace the text: the quotation if it has words of its own,
    // else the paragraphs.
    if (isAlone && (block.closest('blockquote[data-replaced]') || !hasOwnText(block))) continue
    const translation = content.createElement('span')
    translation.className = TRANSLATION_CLASS
    translation.dir = 'auto'
    translation.lang = state.language
    const link = isAlone ? copyWholeLink(block) : undefined
    if (link) translation.append(link.copy)
    const words = link?.place ?? translation
    words.append(buildTranslation(block, text, { isAlone }))
    const place = findTranslationPlace(block)
    if (isAlone) emptyBlock(block, state)
    block.classList.add('original-item')
    block.insertBefore(translation, place)
    state.added.push(translation)
  }
  applied.set(content, state)
}

function emptyBlock(block: HTMLElement, { emptied, hidden }: Applied) {
  block.toggleAttribute('data-replaced', true)
  for (const node of ownTextNodes(block)) {
    emptied.set(node, node.data)
    node.data = ''
  }
  // Pictures stay visible.
  const isEmpty = (child: Element) =>
    !child.textContent.trim() && !child.matches(PICTURES) && !child.querySelector(PICTURES)
  for (const child of [...block.children].filter(isEmpty)) {
    child.toggleAttribute('data-emptied', true)
    hidden.push(child)
  }
}

function restore(content: Document, blocks: HTMLElement[], { added, emptied, hidden }: Applied) {
  for (const translation of added) translation.remove()
  for (const [node, text] of emptied) node.data = text
  for (const element of hidden) element.removeAttribute('data-emptied')
  for (const block of blocks) {
    block.classList.remove('original-item')
    block.removeAttribute('data-replaced')
  }
  applied.delete(content)
}

const hasOwnText = (block: Element) =>
  ownTextNodes(block).some((node) => node.data.trim() && node.parentElement?.closest(BLOCKS) === block)

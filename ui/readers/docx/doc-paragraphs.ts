// The paragraphs of a drawn Word file, and their translations in place.
import { maxBy } from 'es-toolkit'
import { md5 } from 'js-md5'
import type { ReadingMode } from '../../translation'
import { blockText, buildTranslation } from '../block-text'
import { findTextBlocks, ownTextNodes, TRANSLATION_COLOR } from '../text-blocks'

export const TRANSLATED_CLASS = 'translated-item'
const ID_ATTRIBUTE = 'paragraph-id'

/** All paragraphs with the same text. */
export class DocParagraph {
  readonly elements: HTMLElement[] = []
  #shown: { mode: ReadingMode; translation: string } | undefined
  #restorers: (() => void)[] = []

  constructor(
    readonly id: string,
    readonly text: string,
  ) {}

  get isInView(): boolean {
    return this.elements.some((element) => {
      const { top, bottom } = element.getBoundingClientRect()
      return bottom > 0 && top < (element.ownerDocument.defaultView?.innerHeight ?? 0)
    })
  }

  /**
   * Shows the translation in the given mode. Without a translation, the original is shown in every mode. Changes
   * nothing if that is shown already.
   */
  show(mode: ReadingMode, translation: string | undefined) {
    const wanted = mode !== 'original' && translation ? { mode, translation } : undefined
    if (wanted?.mode === this.#shown?.mode && wanted?.translation === this.#shown?.translation) return
    for (const restore of this.#restorers) restore()
    this.#shown = wanted
    const apply = mode === 'translated' ? replaceText : appendTranslation
    this.#restorers = wanted ? this.elements.map((element) => apply(element, wanted.translation)) : []
  }
}

/** Returns the paragraphs in the order in which their texts first appear. */
export function extractDocParagraphs(root: Element): DocParagraph[] {
  const paragraphs = new Map<string, DocParagraph>()
  for (const element of findTextBlocks(root)) {
    const text = blockText(element)
    if (!text) continue
    // The id must not depend on how a character is drawn, because stored translations are found by it.
    const id = md5(textInFile(element).trim())
    const paragraph = paragraphs.get(id) ?? new DocParagraph(id, text)
    paragraph.elements.push(element)
    paragraphs.set(id, paragraph)
    element.setAttribute(ID_ATTRIBUTE, id)
  }
  return [...paragraphs.values()]
}

/**
 * Returns the text with line breaks and without furigana. `innerText` would do the same, but needs the layout of the
 * whole document.
 */
function textInFile(element: HTMLElement): string {
  const special = 'br, rt, [data-source]'
  if (!element.querySelector(special)) return element.textContent
  const copy = element.cloneNode(true) as HTMLElement
  for (const part of copy.querySelectorAll<HTMLElement>(special)) {
    if (part.localName === 'br') part.replaceWith('\n')
    else if (part.localName === 'rt') part.remove()
    else part.textContent = part.dataset.source ?? ''
  }
  return copy.textContent
}

/**
 * Replaces the text of a paragraph. Its pictures stay where they are, while formulas and links go where the translation
 * has them. Returns a function that restores the original.
 */
function replaceText(element: HTMLElement, translation: string): () => void {
  const main = mainTextNode(element)
  if (!main) return () => {}
  const translated = [...buildTranslation(element, translation, { isAlone: true }).childNodes]
  const originals = ownTextNodes(element).map((node) => [node, node.data] as const)
  const formulas = [...element.querySelectorAll<MathMLElement>('math')]
  for (const [node] of originals) node.data = ''
  for (const { style } of formulas) style.display = 'none'
  const hasLinks = translated.some((node) => node.nodeName === 'A')
  const place = (hasLinks && main.parentElement?.closest('a')) || main
  place.after(...translated)
  element.toggleAttribute('data-replaced', true)
  return () => {
    for (const node of translated) node.remove()
    for (const { style } of formulas) style.display = ''
    for (const [node, text] of originals) node.data = text
    element.removeAttribute('data-replaced')
  }
}

/** Adds the translation below the original. Returns a function that removes it. */
function appendTranslation(element: HTMLElement, translation: string): () => void {
  const model = mainTextNode(element)?.parentElement?.closest('span')
  if (!model) return () => {}
  const run = model.cloneNode() as HTMLElement
  run.removeAttribute('id')
  run.removeAttribute('lang')
  run.style.color = TRANSLATION_COLOR
  run.append(buildTranslation(element, translation, { isAlone: false }))
  const item = element.ownerDocument.createElement('p')
  item.className = TRANSLATED_CLASS
  item.style.color = TRANSLATION_COLOR
  item.append(run)
  element.append(item)
  return () => item.remove()
}

/**
 * Returns the text node whose style the translation gets: the longest, and one in a link only if there is no other
 * text.
 */
function mainTextNode(element: Element): Text | undefined {
  const written = ownTextNodes(element).filter(
    ({ data, parentElement }) => data.trim() && !parentElement?.closest('math'),
  )
  const plain = written.filter(({ parentElement }) => !parentElement?.closest('a, sup, sub'))
  return maxBy(plain.length ? plain : written, ({ length }) => length)
}

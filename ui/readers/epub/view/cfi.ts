// Converts between CFIs and places in a drawn chapter.
import { EpubCFI, type EpubCFIStep } from '@likecoin/epub-ts'
import { partition } from 'es-toolkit'
import { hasTranslation, isTranslation } from '../translating/chapter-translation'

export interface Point {
  node: Node
  offset: number
}

/** The library writes ids into a CFI unescaped, and then cannot read one such as "fn:1" back. */
const PLAIN_ID = /^[\w.-]+$/

export function cfiOf(place: Range | Node, cfiBase: string | undefined): string {
  const cfi = new ChapterCFI(place, cfiBase)
  for (const step of [cfi.path, cfi.start, cfi.end].flatMap((part) => part?.steps ?? [])) {
    if (step.id && !PLAIN_ID.test(step.id)) step.id = null
  }
  return cfi.toString()
}

/** Counts a translation behind the book's own elements, whose positions are then the same in every reading mode. */
class ChapterCFI extends EpubCFI {
  override position(node: Node): number {
    const { nodeType, parentElement } = node
    return nodeType === Node.ELEMENT_NODE && parentElement
      ? Array.prototype.indexOf.call(elementsOf(parentElement), node)
      : super.position(node)
  }
}

/** A chapter can have thousands of paragraphs and marks, so the children are sorted only where there is a translation. */
const elementsOf = (parent: Element): ArrayLike<Element> =>
  hasTranslation(parent)
    ? partition([...parent.children], (element) => !isTranslation(element)).flat()
    : parent.children

export const spineIndexOf = (cfi: string): number | undefined => parse(cfi)?.spinePos

/** Returns undefined unless both ends still exist. */
export function rangeOf(cfi: string, content: Document): Range | undefined {
  const parsed = parse(cfi)
  if (!parsed?.start || !parsed.end) return undefined
  const [start, end] = [parsed.start, parsed.end].map(({ steps, terminal }) =>
    follow([...parsed.path.steps, ...steps], terminal.offset, content),
  )
  if (!start?.isExact || !end?.isExact) return undefined
  const range = content.createRange()
  range.setStart(start.node, start.offset)
  range.setEnd(end.node, end.offset)
  return range
}

/** Returns the start of a CFI or, if that no longer exists, the nearest enclosing element that does. */
export function pointOf(cfi: string | undefined, content: Document): Point {
  const parsed = cfi ? parse(cfi) : undefined
  parsed?.collapse(true)
  return parsed
    ? follow(parsed.path.steps, parsed.path.terminal.offset, content)
    : { node: content.body, offset: 0 }
}

function parse(cfi: string): EpubCFI | undefined {
  try {
    const parsed = new EpubCFI(cfi)
    return parsed.spinePos >= 0 ? parsed : undefined
  } catch (error) {
    console.warn('A place in the book is unreadable:', cfi, error)
    return undefined
  }
}

function follow(steps: EpubCFIStep[], offset: number | null, content: Document) {
  let node: Node = content.documentElement
  for (const step of steps) {
    const child: Node | undefined = step && childAt(node, step) // A step that is no number is parsed as undefined.
    if (!child) return { node, offset: 0, isExact: false }
    node = child
  }
  const isExact = (offset ?? 0) <= (node.nodeValue?.length ?? 0)
  return { node, offset: isExact ? (offset ?? 0) : 0, isExact }
}

function childAt(parent: Node, { type, index }: EpubCFIStep): Node | undefined {
  if (type === 'element')
    return parent.nodeType === Node.ELEMENT_NODE ? elementsOf(parent as Element)[index] : undefined
  return [...parent.childNodes].filter(({ nodeType }) => nodeType === Node.TEXT_NODE)[index]
}

// Finds text that stands in no paragraph, heading or other block of text. Many sites use `div` elements for all of it.
import { NON_TEXT_SELECTOR, WRAPPER_TAG } from './dom'

/** The symbols of icon fonts are often written as words, such as "search". */
const UNREAD_SELECTOR = [
  ...[NON_TEXT_SELECTOR, 'object', 'select', 'textarea', '[contenteditable]'],
  ...['[aria-hidden="true"]', '[translate="no"]', '.notranslate'],
].join()
/** A translation replaces the elements in a text by copies, and copies of these would not work or lose their state. */
const LIVE_SELECTOR = [
  ...['video', 'audio', 'canvas', 'embed', 'svg', 'input', 'button'],
  ...['[role="button"]', '[tabindex]', '[onclick]'],
].join()
const INLINE_DISPLAY = /^(?:inline|contents|ruby|math)/
const LETTER = /\p{L}/u

interface Run {
  parent: HTMLElement
  nodes: ChildNode[]
}

/** Returns the elements that contain nothing but such text, in document order. `blockSelector` finds the blocks. */
export function encloseLooseText(root: HTMLElement, blockSelector: string): HTMLElement[] {
  const containers = findContainers(root, blockSelector)
  const found: Run[] = []
  const visit = (parent: HTMLElement) => {
    let nodes: ChildNode[] = []
    const endRun = () => {
      if (nodes.some(hasWords)) found.push({ parent, nodes })
      nodes = []
    }
    for (const child of parent.childNodes) {
      if (!(child instanceof Element && containers.has(child))) {
        nodes.push(child)
        continue
      }
      endRun()
      if (
        child instanceof HTMLElement &&
        !child.matches(`${blockSelector}, ${UNREAD_SELECTOR}`) &&
        getComputedStyle(child).display !== 'none'
      )
        visit(child)
    }
    endRun()
  }
  visit(root)
  return found.flatMap(enclose) // Each change could force new styles, so all are read before.
}

export function removeWrappers() {
  for (const wrapper of document.querySelectorAll(WRAPPER_TAG)) wrapper.replaceWith(...wrapper.childNodes)
}

/** Returns all elements that a line of text cannot contain, and those around them. */
function findContainers(root: Element, blockSelector: string): Set<Element> {
  const containers = new Set<Element>()
  const separate = `${blockSelector}, ${UNREAD_SELECTOR}, ${LIVE_SELECTOR}`
  for (const element of root.querySelectorAll('*')) {
    const isCustom = element.localName.includes('-') // The site's scripts control it, or it is one of the wrappers.
    const isSeparate = isCustom || element.matches(separate) || isInEmptyLine(element)
    if (!isSeparate && INLINE_DISPLAY.test(getComputedStyle(element).display)) continue
    for (let outer: Element | null = element; outer && !containers.has(outer); outer = outer.parentElement)
      containers.add(outer)
  }
  return containers
}

/** Some pages have empty lines between their paragraphs. A whole article would be too long for one request. */
function isInEmptyLine(element: Element): boolean {
  if (element.localName !== 'br') return false
  return (['previousSibling', 'nextSibling'] as const).some((side) => {
    let neighbour = element[side]
    while (neighbour instanceof Text && !neighbour.data.trim()) neighbour = neighbour[side]
    return neighbour?.nodeName === 'BR'
  })
}

function enclose({ parent, nodes }: Run): HTMLElement[] {
  if (nodes.length === parent.childNodes.length) return [parent]
  // Vue marks where content begins and ends with empty texts, and fails if only one of the two is moved.
  const marker = nodes.findIndex((node) => node instanceof Text && !node.data)
  if (marker >= 0)
    return [nodes.slice(0, marker), nodes.slice(marker + 1)].flatMap((part) =>
      enclose({ parent, nodes: part }),
    )
  // The links of a menu stay where they are, because the styles of many sites require it.
  if (!nodes.some((node) => node instanceof Text && hasWords(node)))
    return nodes.filter((node): node is HTMLElement => node instanceof HTMLElement && hasWords(node))
  const wrapper = document.createElement(WRAPPER_TAG)
  const content = nodes.slice(nodes.findIndex(isFilled), nodes.findLastIndex(isFilled) + 1)
  content[0]?.before(wrapper)
  // Preact inserts new content before the next sibling. Without the empty text there would be none at the end.
  wrapper.append(...content, '')
  return [wrapper]
}

const isFilled = (node: Node) => !(node instanceof Comment) && node.textContent?.trim()

const hasWords = (node: Node) => !(node instanceof Comment) && LETTER.test(node.textContent ?? '')

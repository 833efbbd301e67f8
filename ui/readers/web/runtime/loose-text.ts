// Finds text that stands in no paragraph, heading or other block of text. Many sites use `div` elements for all of it.
import { NON_TEXT_SELECTOR } from './dom'

/** Encloses text that shares its parent with blocks. No site has styles for an element of this name. */
const WRAPPER_TAG = 'sivu-text'

/** A translation replaces the elements in a text by copies, and copies of these would not work or lose their state. */
const LIVE_SELECTOR = [
  ...[NON_TEXT_SELECTOR, 'video', 'audio', 'canvas', 'object', 'embed', 'svg'],
  ...['select', 'textarea', 'input', 'button', '[role="button"]', '[tabindex]'],
].join()
const UNREAD_SELECTOR = `${NON_TEXT_SELECTOR}, object, select, textarea, [contenteditable], [aria-hidden="true"]`
const INLINE_DISPLAY = /^(?:inline|contents|ruby|math)/
const LETTER = /\p{L}/u

/** Returns the elements that contain nothing but such text, in document order. `blockSelector` finds the blocks. */
export function encloseLooseText(root: HTMLElement, blockSelector: string): HTMLElement[] {
  const containers = findContainers(root, blockSelector)
  const found: HTMLElement[] = []
  const visit = (parent: HTMLElement) => {
    let run: ChildNode[] = []
    const endRun = () => {
      if (run.some(({ textContent }) => LETTER.test(textContent ?? ''))) found.push(enclose(run, parent))
      run = []
    }
    for (const child of [...parent.childNodes]) {
      if (!(child instanceof Element && containers.has(child))) {
        run.push(child)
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
  return found
}

export function removeWrappers() {
  for (const wrapper of document.querySelectorAll(WRAPPER_TAG)) wrapper.replaceWith(...wrapper.childNodes)
}

/** Returns all elements that a line of text cannot contain, and those around them. */
function findContainers(root: Element, blockSelector: string): Set<Element> {
  const containers = new Set<Element>()
  const separate = `${blockSelector}, ${LIVE_SELECTOR}, ${WRAPPER_TAG}`
  for (const element of root.querySelectorAll('*')) {
    if (!element.matches(separate) && INLINE_DISPLAY.test(getComputedStyle(element).display)) continue
    for (let outer: Element | null = element; outer && !containers.has(outer); outer = outer.parentElement)
      containers.add(outer)
  }
  return containers
}

function enclose(run: ChildNode[], parent: HTMLElement): HTMLElement {
  if (run.length === parent.childNodes.length) return parent
  const wrapper = document.createElement(WRAPPER_TAG)
  run[0]?.before(wrapper)
  wrapper.append(...run)
  return wrapper
}

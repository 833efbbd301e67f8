// A double click is meant as one click where its first half changes the page or opens a dialog. The second half would press
// whatever has appeared under the pointer, or close the menu that the first has opened.

/** The parts of a window that replace or cover each other: the shown page, and what lies in a layer above it. */
const VIEW = '[data-view], [data-portal] > *'

/** What opens a menu, a list or a panel beside itself. The next press closes it. */
const POPUP_OPENER = 'button[aria-haspopup], input[readonly][aria-haspopup]'

interface View {
  element: Element | Document
  /** Distinguishes pages that are shown in the same element. */
  name?: string
}

/** Where the last series of clicks began, in this window or in one of its frames. */
let pressed: View | undefined

/**
 * Drops repeated clicks that have begun in another view, or that would close a popup again. Call it for each frame too.
 * Returns the function that ends this.
 */
export function ignoreStrayDoubleClicks(window: Window): () => void {
  let isStray = false
  const press = (event: MouseEvent) => {
    const view = viewOf(event.target as Element | Document)
    const isElsewhere = pressed !== undefined && !isSame(view, pressed)
    isStray = event.detail > 1 && (isElsewhere || opensPopup(event.target as Element | Document))
    if (event.detail === 1) pressed = view // Presses that are repeated for other listeners have no count.
    drop(event)
  }
  const drop = (event: MouseEvent) => {
    if (!isStray || event.detail < 2) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('mousedown', press, true)
  window.addEventListener('click', drop, true)
  window.addEventListener('dblclick', drop, true)
  return () => {
    window.removeEventListener('mousedown', press, true)
    window.removeEventListener('click', drop, true)
    window.removeEventListener('dblclick', drop, true)
  }
}

function viewOf(target: Element | Document): View {
  const content = target.ownerDocument ?? (target as Document)
  const element = content === document ? (target as Element).closest?.<HTMLElement>(VIEW) : undefined
  return { element: element ?? content, name: element?.dataset.view }
}

/** The content of a frame has controls of its own, for which a repeated click may mean something else. */
const opensPopup = (target: Element | Document) =>
  target.ownerDocument === document && (target as Element).closest(POPUP_OPENER) !== null

const isSame = (one: View, other: View) => one.element === other.element && one.name === other.name

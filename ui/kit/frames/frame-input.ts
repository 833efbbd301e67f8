// Events do not cross the edge of a frame. These listeners make a sealed frame behave like the rest of the window.
import { customEvents, eventBus } from '../../common/events'
import { openOutsideLink } from '../../common/outside-links'
import { ignoreStrayDoubleClicks } from '../double-click'

const XLINK = 'http://www.w3.org/1999/xlink'

/** Called with the address of a link without a scheme, as the document has it: "#note", "../chapter2.xhtml". */
export type InnerLinkListener = (address: string, content: Document) => void

/** The listeners end with the document. Without `onInnerLink`, a link to a fragment scrolls its target into view. */
export function connectFrameInput(content: Document, onInnerLink: InnerLinkListener = scrollToFragment) {
  const { defaultView } = content
  const frame = defaultView?.frameElement
  if (!frame) return

  ignoreStrayDoubleClicks(defaultView)

  const followLink = (event: MouseEvent) => {
    const address = linkAddress(event)
    if (address === undefined) return
    event.preventDefault()
    event.stopPropagation()
    if (event.button === 2) return
    if (/^(https?|mailto):/i.test(address)) openOutsideLink(address)
    else if (!/^([a-z][\w+.-]*:|\/\/)/i.test(address)) onInnerLink(address, content)
  }
  content.addEventListener('click', followLink, { capture: true })
  content.addEventListener('auxclick', followLink, { capture: true })

  // The window's listeners know its shortcuts and which of the browser's keys to refuse.
  defaultView.addEventListener('keydown', (event) => {
    if (event.defaultPrevented) return
    if (!frame.dispatchEvent(new KeyboardEvent('keydown', event))) event.preventDefault()
  })
  // Menus and popovers close on a press outside them.
  content.addEventListener('pointerdown', () => {
    frame.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
    eventBus.emit(customEvents.cancelSelected, true)
  })
  content.addEventListener('contextmenu', (event) => {
    if (content.getSelection()?.isCollapsed !== false) event.preventDefault()
  })
  content.addEventListener('wheel', refuseZoom, { passive: false })
  content.addEventListener('dragover', refuseDrop)
  content.addEventListener('drop', refuseDrop)
}

/** Links are HTML's `a` and `area`, and SVG's `a` in both of its spellings. */
function linkAddress(event: Event): string | undefined {
  for (const target of event.composedPath()) {
    const element = target as Element
    if (element.localName !== 'a' && element.localName !== 'area') continue
    const address = element.getAttribute('href') ?? element.getAttributeNS(XLINK, 'href')
    if (address !== null) return address.trim()
  }
}

function scrollToFragment(address: string, content: Document) {
  if (!address.startsWith('#')) return
  const name = address.slice(1)
  const target = content.getElementById(name) ?? content.getElementsByName(name)[0]
  target?.scrollIntoView()
}

function refuseZoom(event: WheelEvent) {
  if (event.ctrlKey) event.preventDefault()
}

/** The browser would show a dropped file in place of the document. */
function refuseDrop(event: DragEvent) {
  event.preventDefault()
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
}

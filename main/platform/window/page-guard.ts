import type { Session } from '../chromium/session'

/**
 * Prevents a page of the application from going to an outside address. The guard script in the page turns attempts to
 * open a new window into plain navigations, which are refused here.
 */
export async function refuseLeaving(page: Session, origin: string, refused: (address: string) => void) {
  const { frameTree } = await page.send('Page.getFrameTree')
  page.on('Fetch.requestPaused', ({ requestId, frameId, request: { url } }) => {
    const isLeaving = frameId === frameTree.frame.id && new URL(url).origin !== origin
    if (!isLeaving) return page.post('Fetch.continueRequest', { requestId })
    page.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' }) // The page stays as it is.
    refused(url)
  })
  page.on('Page.windowOpen', ({ url }) => refused(url)) // For instance from a form. The window is closed elsewhere.
  await page.send('Fetch.enable', { patterns: [{ urlPattern: 'http*', resourceType: 'Document' }] })
}

/** Source text that must run at the start of each document. */
export const guardScript = `(${guard})()`

/** Runs in the page, so it can't use anything that is defined outside of it. */
function guard() {
  const leave = (address: string) => window.top?.location.assign(address)

  // Web addresses go on to the host, which refuses and reports them. All others are refused here: a link to a file that
  // doesn't exist, for instance, would replace the application by an error page.
  const refuseOtherPages = (event: NavigateEvent) => {
    const { destination, navigationType, downloadRequest } = event
    const isStaying = destination.sameDocument || navigationType === 'reload' || downloadRequest !== null
    const { protocol, origin } = new URL(destination.url)
    const isOutside = /^https?:$/.test(protocol) && origin !== location.origin
    if (!isStaying && !isOutside) event.preventDefault()
    isLinkOutside = !isStaying && isOutside
    setTimeout(() => {
      isLinkOutside = false
    })
  }

  // The page stays when the host refuses an address, so it must not save everything and ask the user about leaving. The
  // browser calls these listeners in the order in which they were added.
  let isLinkOutside = false
  const ignoreRefusedLeaving = (event: Event) => {
    if (isLinkOutside) event.stopImmediatePropagation()
  }

  const refuseNewWindow = (event: MouseEvent) => {
    const link = event.composedPath().find((element) => element instanceof HTMLAnchorElement)
    if (!link?.href || link.hasAttribute('download') || event.defaultPrevented || event.button === 2) return
    const isWanted = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    // In editable text, a plain click on a link only places the caret.
    const isPlain = link.isContentEditable || ['', '_self', '_top', '_parent'].includes(link.target)
    if (!isWanted && isPlain) return
    event.preventDefault()
    leave(link.href)
  }

  // If a file is dropped anywhere else, the browser would open it.
  const refuseDrop = (event: DragEvent) => {
    const { target } = event
    const isField =
      target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
    if (event.defaultPrevented || isField) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
  }

  // Refuses the browser's shortcuts that open its own windows and pages, or reload the page while the user is typing.
  const isMac = navigator.platform.startsWith('Mac')
  const refuseBrowserCommand = (event: KeyboardEvent) => {
    const isCommand = isMac ? event.metaKey : event.ctrlKey
    const keys = isMac ? 'djnorstuw' : 'dhjnorstuw'
    if ((isCommand && keys.includes(event.key.toLowerCase())) || ['F1', 'F5'].includes(event.key))
      event.preventDefault()
  }

  if (window === window.top) navigation.addEventListener('navigate', refuseOtherPages)
  addEventListener('beforeunload', ignoreRefusedLeaving)
  window.open = (address = '') => {
    leave(new URL(address, location.href).href)
    return null
  }
  addEventListener('click', refuseNewWindow)
  addEventListener('auxclick', refuseNewWindow)
  addEventListener('dragover', refuseDrop)
  addEventListener('drop', refuseDrop)
  addEventListener('keydown', refuseBrowserCommand)
}

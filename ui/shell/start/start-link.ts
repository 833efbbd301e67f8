import type { DeepLinkNavigation } from '../../common/types'

export const startLink = takeStartLink()

/** Takes the link that started the application from the page's address, so that a reload does not follow it again. */
function takeStartLink(): DeepLinkNavigation | undefined {
  const link = new URLSearchParams(location.search).get('link')
  // Without the bridge, the page is about to be loaded again and then follows the link.
  if (!link || !globalThis.SIVU) return
  history.replaceState(history.state, '', location.pathname + location.hash)
  return JSON.parse(link)
}

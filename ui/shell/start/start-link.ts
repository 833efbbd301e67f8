import type { DeepLinkNavigation } from '../../common/types'

export const startLink = takeStartLink()

/** The link that has started the application, out of the page's address: a reload must not follow it again. */
function takeStartLink(): DeepLinkNavigation | undefined {
  const link = new URLSearchParams(location.search).get('link')
  // A page that was faster than its bridge is loaded again, and only then can follow the link.
  if (!link || !globalThis.SIVU) return
  history.replaceState(history.state, '', location.pathname + location.hash)
  return JSON.parse(link)
}

import type { DeepLinkNavigation } from '../../common/types'

export const startLink = takeStartLink()

/** The link that has started the application, out of the page's address: a reload must not follow it again. */
function takeStartLink(): DeepLinkNavigation | undefined {
  const link = new URLSearchParams(location.search).get('link')
  if (!link) return
  history.replaceState(history.state, '', location.pathname + location.hash)
  return JSON.parse(link)
}

import { pageState } from './page-state'

/**
 * Makes links open in the same view, including those that the page adds later. Returns the number of links changed now.
 */
export function enforceSameViewLinks(): number {
  const changed = retargetLinks()
  if (!pageState.__sivuLinkObserver) {
    const observer = new MutationObserver(retargetLinks)
    if (document.body) {
      observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ['target'] })
    }
    pageState.__sivuLinkObserver = observer
  }
  return changed
}

function retargetLinks(): number {
  const links = document.querySelectorAll('a[target="_blank"]')
  for (const link of links) link.setAttribute('target', '_self')
  return links.length
}

// State that outlasts an action. The script runs anew for each action, so this is stored on the window of the isolated
// world, which the site cannot see and which ends with the document.

interface PageState {
  __sivuLinkObserver?: MutationObserver
  /** The original children of translated blocks, which still have the site's listeners. */
  __sivuOriginalNodes?: Map<Element, Node[]>
  /** The text of each block when it was collected. */
  __sivuCollectedTexts?: WeakMap<Element, string>
}

export const pageState = window as PageState

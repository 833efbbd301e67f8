// Each action is a fresh run of the script. What must outlast it hangs on the window of the isolated world, which the
// site cannot see and which ends with the document.

interface PageState {
  __sivuLinkObserver?: MutationObserver
  /** The children that translated blocks had, with the site's listeners still on them. */
  __sivuOriginalNodes?: Map<Element, Node[]>
  /** The text of each block when it was collected. */
  __sivuCollectedTexts?: WeakMap<Element, string>
}

export const pageState = window as PageState

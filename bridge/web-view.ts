// Types for the outside pages that the host shows in frames of a window.

export type WebViewStep = 'back' | 'forward' | 'reload'

export interface NavigationState {
  canGoBack: boolean
  canGoForward: boolean
  /** The visited addresses. The last one is that of the shown page. */
  urls: string[]
}

export type WebViewEvent =
  | { type: 'startedLoading' | 'stoppedLoading' | 'domReady' }
  /** After `loadFailed` the view shows the browser's error page, which also sends `domReady`. */
  | { type: 'navigated' | 'navigatedInPage' | 'loadFailed' | 'newWindow'; url: string }
  | { type: 'navigationState'; state: NavigationState }

export interface WebViewPush {
  frameId: string
  event: WebViewEvent
}

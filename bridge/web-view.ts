// Types for the outside pages that the host shows in frames of a window.

export type WebViewStep = 'back' | 'forward' | 'reload'

export interface NavigationState {
  canGoBack: boolean
  canGoForward: boolean
  /** The visited addresses. The last one is that of the shown page. */
  urls: string[]
}

export interface DownloadUpdate {
  /** The name that the site gives the file. The user may choose another one. */
  name: string
  /** "canceled" also stands for a failure. */
  state: 'started' | 'completed' | 'canceled'
}

export type WebViewEvent =
  | { type: 'startedLoading' | 'stoppedLoading' | 'domReady' }
  /** After `loadFailed` the view shows the browser's error page, which also sends `domReady`. */
  | { type: 'navigated' | 'navigatedInPage' | 'loadFailed' | 'newWindow'; url: string }
  | { type: 'navigationState'; state: NavigationState }
  | { type: 'download'; update: DownloadUpdate }

export interface WebViewPush {
  frameId: string
  event: WebViewEvent
}

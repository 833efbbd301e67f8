// What the host reports of the outside pages that it shows in frames of a window.

export type WebViewStep = 'back' | 'forward' | 'reload'

export interface NavigationState {
  canGoBack: boolean
  canGoForward: boolean
  /** The addresses that led to the shown one, which is the last. */
  urls: string[]
}

export type WebViewEvent =
  | { type: 'startedLoading' | 'stoppedLoading' | 'domReady' }
  /** After `loadFailed` the view shows the browser's error page, which has a `domReady` too. */
  | { type: 'navigated' | 'navigatedInPage' | 'loadFailed' | 'newWindow'; url: string }
  | { type: 'navigationState'; state: NavigationState }

export interface WebViewPush {
  frameId: string
  event: WebViewEvent
}

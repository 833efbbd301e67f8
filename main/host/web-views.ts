// Controls the web views of one window by the ids of their frames. A window can't reach the views of another one.
import type { WebViewEvent } from '../../bridge/web-view'
import type { WebView } from '../platform'
import { push } from './push'
import type { RequestGroup } from './requests'

/**
 * Each call makes its own map, which is what keeps the windows apart.
 */
export const webViewRequests: RequestGroup = ({ window }) => {
  const views = new Map<string, WebView>()
  // Fails for a frame that was never opened, and also for one whose view has closed.
  const viewOf = (frameId: string) => {
    const view = views.get(frameId)
    if (!view) throw new Error(`The window has no web view "${frameId}"`)
    return view
  }
  return {
    'web-view:open': async (frameId, earlierUrls) => {
      const view = await window.webView(frameId, earlierUrls)
      views.set(frameId, view)
      // From here on, requests for this frame throw in viewOf until it is opened again.
      view.on('closed', () => views.delete(frameId))
      forwardEvents(view, (event) => push(window, 'web-view-event', { frameId, event }))
    },
    'web-view:load': (frameId, url) => viewOf(frameId).load(url),
    'web-view:go': (frameId, step) => viewOf(frameId)[step](),
    'web-view:run': (frameId, source) => viewOf(frameId).run(source),
    'web-view:run-in-site': (frameId, source) => viewOf(frameId).runInSite(source),
  }
}

/**
 * Translates the view's events into messages for the page, which gets them with the frame's id
 * added.
 */
function forwardEvents(view: WebView, send: (event: WebViewEvent) => void) {
  for (const type of ['startedLoading', 'stoppedLoading', 'domReady'] as const) {
    view.on(type, () => send({ type }))
  }
  view.on('newWindow', (url) => send({ type: 'newWindow', url }))
  view.on('download', (update) => send({ type: 'download', update }))
  for (const type of ['navigated', 'navigatedInPage', 'loadFailed'] as const) {
    view.on(type, async (url) => {
      // Sent before the history is awaited, so the page hears of the navigation without delay and
      // gets the matching state as a second event.
      send({ type, url })
      send({ type: 'navigationState', state: await view.history() })
    })
  }
}

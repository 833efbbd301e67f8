// Manages the frame in which the host shows outside pages, and tracks whether its document is ready for scripts.
import type { RequestAnswer, RequestArgs, RequestName } from '../../../../bridge/requests'
import type { DownloadUpdate, NavigationState, WebViewEvent, WebViewStep } from '../../../../bridge/web-view'
import type { HostChannel } from '../../../common/host'
import { generatepid } from '../../../common/ids'
import { FrameInput } from './frame-input'
import css from './web-view.module.css'

export interface WebViewEventHandlers {
  onStartLoading?(): void
  onStopLoading?(): void
  onDomReady?(): void
  /** Called when a new document is shown, and again when it is ready. */
  onNavigate?(url: string): void
  onNavigateInPage?(url: string): void
  /** Called when the view shows the browser's error page for this address. `onError` follows. */
  onLoadFailure?(url: string): void
  onTitleChange?(title: string): void
  onNavigationStateChange?(state: NavigationState): void
  onDownload?(update: DownloadUpdate): void
  onError?(error: unknown): void
}

interface View {
  frame: HTMLIFrameElement
  input: FrameInput
  opened: Promise<void>
  stopListening(): void
  url: string
  document: 'none' | 'parsing' | 'complete' | 'error'
  isReady: boolean
}

export class WebViewManager {
  #view: View | undefined

  constructor(
    private readonly channel: Pick<HostChannel, 'invoke' | 'on'>,
    private readonly handlers: WebViewEventHandlers = {},
  ) {}

  /** `earlierUrls` are the addresses to which "back" leads from the first page. */
  initialize(container: HTMLElement, url: string, earlierUrls: string[] = []) {
    this.cleanup()
    const frame = document.createElement('iframe')
    Object.assign(frame, { id: `web-view-${generatepid()}`, className: css.frame, title: url })
    container.replaceChildren(frame)
    const view: View = {
      frame,
      input: new FrameInput(frame),
      stopListening: this.channel.on('web-view-event', (_event, { frameId, event }) => {
        if (frameId === frame.id) this.#handle(view, event)
      }),
      opened: this.#request('web-view:open', frame.id, earlierUrls),
      url,
      document: 'none',
      isReady: false,
    }
    this.#view = view
    this.navigateTo(url)
  }

  navigateTo(url: string) {
    this.#attempt(({ frame }) => this.#request('web-view:load', frame.id, url))
  }

  goBack = () => this.#go('back')
  goForward = () => this.#go('forward')
  refresh = () => this.#go('reload')

  executeScript = async (script: string): Promise<unknown> =>
    this.#request('web-view:run', this.#readyFrameId(), script)

  /** Runs a script among the site's own ones, whose result can't be trusted. */
  executeInSite = async (script: string): Promise<void> =>
    this.#request('web-view:run-in-site', this.#readyFrameId(), script)

  getURL(): string {
    return this.#view?.url ?? ''
  }

  isReady(): boolean {
    return this.#view?.isReady ?? false
  }

  /** Removes the frame. The host then closes its side of the view. */
  cleanup() {
    this.#view?.stopListening()
    this.#view?.input.dispose()
    this.#view?.frame.remove()
    this.#view = undefined
  }

  #handle(view: View, event: WebViewEvent) {
    const { handlers } = this
    switch (event.type) {
      case 'startedLoading':
        view.isReady = false
        return handlers.onStartLoading?.()
      case 'navigated':
        showDocument(view, event.url, 'parsing')
        return handlers.onNavigate?.(event.url)
      case 'loadFailed':
        showDocument(view, event.url, 'error')
        handlers.onLoadFailure?.(event.url)
        return handlers.onError?.(new Error('The page could not be loaded'))
      case 'domReady':
        return this.#completeDocument(view)
      case 'stoppedLoading':
        this.#completeDocument(view) // A page that stops its own loading sends no "domReady".
        view.isReady = view.document === 'complete' // After a download or a response 204, the old document stays.
        return handlers.onStopLoading?.()
      case 'navigatedInPage':
        view.url = event.url
        return handlers.onNavigateInPage?.(event.url)
      case 'navigationState':
        return handlers.onNavigationStateChange?.(event.state)
      case 'download':
        return handlers.onDownload?.(event.update)
      case 'newWindow':
        return this.navigateTo(event.url)
    }
  }

  #completeDocument(view: View) {
    if (view.document !== 'parsing') return
    view.document = 'complete'
    view.isReady = true
    this.handlers.onNavigate?.(view.url)
    this.handlers.onDomReady?.()
    this.executeScript(`${view.input.script}; document.title`).then(
      (title) => this.#view === view && this.handlers.onTitleChange?.(String(title)),
      (error) => this.reportScriptFailure(error),
    )
  }

  /** Reports a failed script, unless the page has redirected in the meantime, which ends its scripts. */
  reportScriptFailure(error: unknown) {
    if (this.isReady()) this.handlers.onError?.(error)
  }

  #readyFrameId(): string {
    if (!this.#view?.isReady) throw new Error('WebView不可用或未准备好')
    return this.#view.frame.id
  }

  #go(step: WebViewStep) {
    this.#attempt(({ frame }) => this.#request('web-view:go', frame.id, step))
  }

  #attempt(operation: (view: View) => Promise<void>) {
    const view = this.#view
    view?.opened
      .then(() => operation(view))
      .catch((error) => this.#view === view && this.handlers.onError?.(error))
  }

  #request<Name extends RequestName>(name: Name, ...args: RequestArgs<Name>) {
    return this.channel.invoke(name, ...args) as Promise<RequestAnswer<Name>>
  }
}

function showDocument(view: View, url: string, document: View['document']) {
  Object.assign(view, { url, document, isReady: false })
  view.frame.title = url
  // Hides the browser's own error page, so that the reader's message below the frame is visible.
  view.frame.toggleAttribute('data-has-document', document !== 'error')
}

// Manages the quick-translate window, and its messages to and from the main window. Windows can't be hidden or kept on
// top, so this one is opened for each use, and closed instead of hidden.
import { clamp } from 'es-toolkit'
import type { PageMessages } from '../../bridge/pushes'
import type { PushMessage } from '../../bridge/records'
import type { TranslateWindowRequest } from '../../bridge/translate-window'
import type { AppWindow, Bounds, Platform, Size } from '../platform'
import { appLogger } from './diagnostics/logger'
import { openOutsideAddresses, watchRendererHealth } from './lifecycle/main-window'
import { notify, push } from './push'
import type { RequestGroup } from './requests'

const PAGE = 'translate.html'
const SIZE = { width: 520, height: 600 }
const MINIMUM_SIZE = { width: 460, height: 520 }
/**
 * Kept between the point and the window when the window lies to its left.
 */
const GAP_PX = 10

type Listeners = { [Name in keyof PageMessages]?: (payload: PageMessages[Name]) => void }

/** The window, from the moment in which it starts to open. */
interface Popup {
  opening: Promise<AppWindow>
  window?: AppWindow
  /** The messages to the page until it has loaded. */
  queue?: PushMessage[]
}

/**
 * Holds at most one popup, which goes through stages: while its page loads, messages gather in
 * `queue`; once the page is ready, they are pushed directly; without a popup, they are dropped.
 * The pinned state outlives the popup and is sent to each new page.
 */
class TranslateWindow {
  isPinned = true
  #popup: Popup | undefined

  readonly #fromMainWindow: Listeners = {
    'show-translate-window': (request) =>
      this.#show(request).catch((error) => appLogger.error('Error showing translate window:', error)),
    'send-to-translate-window': (message) => this.#send(message),
    'active-file': (file) => this.#send({ type: 'active-file', data: { file } }),
    'update-translate-history': (data) => this.#send({ type: 'update-translate-history', data }),
  }

  readonly #fromPopup: Listeners = {
    'window-ready': () => this.#flush(),
    'hide-translate-window': () => this.#close(),
    'from-translate-window': (message) => {
      // Every message of the popup is passed on, and a request for the settings also raises the
      // main window, where they are shown.
      notify(this.mainWindow, 'from-translate-window', message)
      if (message.type === 'show-setting')
        this.mainWindow.focus().catch((error) => appLogger.warn('The main window was not raised:', error))
    },
  }

  constructor(
    private readonly platform: Platform,
    private readonly mainWindow: AppWindow,
  ) {
    mainWindow.on('closed', () => this.#close())
  }

  get window(): AppWindow | undefined {
    return this.#popup?.window
  }

  onMessage(name: string, payload: unknown, from: AppWindow) {
    // `window` is undefined after `#close`, so late messages from a popup that is closing are
    // ignored too.
    if (from !== this.mainWindow && from !== this.window) return
    const listeners = from === this.mainWindow ? this.#fromMainWindow : this.#fromPopup
    const listener = listeners[name as keyof Listeners] as ((payload: unknown) => void) | undefined
    listener?.(payload)
  }

  setPinned(isPinned: boolean) {
    this.isPinned = isPinned
    this.#send({ type: 'translate-window-state', data: { pinned: isPinned } })
  }

  async #show({ text, curFile, translateAnnotation, ...point }: TranslateWindowRequest) {
    if (point.windowId !== this.mainWindow.id)
      return appLogger.warn('Parent window not found for translate window')
    // A second text that comes during the opening finds the same popup instead of opening another.
    this.#popup ??= this.#open()
    // Sent before the first `await`, so that texts reach the page in the order of their requests.
    this.#send({ type: 'init-translate-text', data: { text, curFile, translateAnnotation } })
    const window = await this.#popup.opening
    const [parent, size] = await Promise.all([this.mainWindow.bounds(), window.bounds()])
    await window.setBounds(positionTranslateWindow(size, parent, point))
    await window.focus()
  }

  #open(): Popup {
    const options = { page: PAGE, title: 'Sivu', size: SIZE, minimumSize: MINIMUM_SIZE }
    const clear = () => {
      // The closed event of an old window can come after a new popup has been opened, which must
      // then stay.
      if (this.#popup === popup) this.#popup = undefined
    }
    const opening = this.platform.windows.open(options).then((window) => {
      popup.window = window
      window.on('closed', clear)
      watchRendererHealth(window)
      openOutsideAddresses(window, this.platform)
      return window
    })
    // After a failure the next text can try again. The error itself reaches `#show` through
    // `opening`.
    opening.catch(clear)
    // Declared after the functions that use it, which works because they run later, when the
    // promise settles.
    const popup: Popup = { opening, queue: [] }
    return popup
  }

  #send(message: PushMessage) {
    const { queue, window } = this.#popup ?? {}
    if (queue) queue.push(message)
    else if (window) push(window, 'form-main-window', message)
  }

  #flush() {
    if (!this.#popup) return
    const { queue = [] } = this.#popup
    // Must come before the sending. Otherwise `#send` would append to the very array that the loop
    // below walks through, and the loop would never end.
    this.#popup.queue = undefined
    // The page gets its pinned state before any text. If it reports ready again, there is no
    // queue, and it gets this state alone.
    this.setPinned(this.isPinned)
    for (const message of queue) this.#send(message)
  }

  /** Clears `#popup` at once, so that a text that arrives while the window closes opens a new one. */
  #close() {
    // Waits for the opening, so that a window which isn't there yet is closed as well.
    this.#popup?.opening
      .then((window) => window.close())
      .catch((error) => appLogger.warn('The translate window was not closed:', error))
    this.#popup = undefined
  }
}

let translateWindow: TranslateWindow | undefined

export const getTranslateWindow = () => translateWindow?.window

export const handleTranslateWindowMessage = (name: string, payload: unknown, from: AppWindow) =>
  translateWindow?.onMessage(name, payload, from)

export const registerTranslateWindowHandlers: RequestGroup = ({ platform, window }) => {
  const owner = new TranslateWindow(platform, window)
  translateWindow = owner
  return {
    'translate-window:get-state': () => ({ pinned: owner.isPinned }),
    'translate-window:set-pinned': (pinned) => {
      // Anything but `false` pins the window, even a missing value.
      owner.setPinned(pinned !== false)
      return { success: true, data: { pinned: owner.isPinned } }
    },
  }
}

/** Places the window to the right of the point, or to its left when there is no room, always inside the work area. */
export function positionTranslateWindow(
  { width, height }: Size,
  parent: Bounds,
  { sourceX, sourceY, workArea }: Pick<TranslateWindowRequest, 'sourceX' | 'sourceY' | 'workArea'>,
): Pick<Bounds, 'left' | 'top'> {
  const anchorX = parent.left + sourceX
  // If the window is larger than the work area, the maximum equals the left edge, so the range for
  // `clamp` stays valid and the window begins at that edge.
  const maxLeft = workArea.left + Math.max(0, workArea.width - width)
  const maxTop = workArea.top + Math.max(0, workArea.height - height)
  return {
    left: clamp(anchorX > maxLeft ? anchorX - width - GAP_PX : anchorX, workArea.left, maxLeft),
    top: clamp(parent.top + sourceY, workArea.top, maxTop),
  }
}

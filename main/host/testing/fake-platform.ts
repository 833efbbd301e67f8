// A desktop for tests. It shows nothing and records the calls.
import type {
  AppWindow,
  Dispose,
  MessageDialog,
  Platform,
  ThemeSource,
  TrayOptions,
  WindowEvents,
  WindowOptions,
} from '../../platform'

/**
 * Rejects instead of throwing, as a real asynchronous call would fail. It fits members with any
 * result type, and a test that needs one of them puts its own function in its place.
 */
const missing = () => Promise.reject(new Error('The fake desktop has no such thing'))

export class FakeWindow implements AppWindow {
  isClosed = false
  readonly pushes: [stream: string, payload: unknown][] = []
  focused = 0
  /** Whether the user decides to stay when he is asked. */
  staysOpen = false
  /**
   * Listeners of different events take different details. Typed as `never`, they all fit into one
   * map, which is why `emit` has to cast.
   */
  readonly #listeners = new Map<string, Set<(detail: never) => void>>()

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
  ) {}

  push(stream: string, payload: unknown) {
    this.pushes.push([stream, payload])
  }
  shareItems() {}
  async focus() {
    this.focused++
  }
  async close() {
    // Set before the event, so that listeners already see the window as closed.
    this.isClosed = true
    this.emit('closed', undefined)
  }
  /**
   * Resolves to whether the window is closed now. With `staysOpen` set, an open window stays open,
   * no event is sent, and the answer is false.
   */
  async requestClose() {
    if (!this.staysOpen) await this.close()
    return this.isClosed
  }
  async pathOfFile(slot: string) {
    return `/picked/${slot}`
  }
  defineFunction: AppWindow['defineFunction'] = missing
  bounds = missing
  setBounds = missing
  webView = missing

  on<Event extends keyof WindowEvents>(event: Event, listener: (detail: WindowEvents[Event]) => void) {
    return listen(this.#listeners, event, listener)
  }
  emit<Event extends keyof WindowEvents>(event: Event, detail: WindowEvents[Event]) {
    for (const listener of this.#listeners.get(event) ?? []) listener(detail as never)
  }
}

type Exit = { code: number | null; signal: NodeJS.Signals | null }

export class FakePlatform implements Platform {
  readonly opened: FakeWindow[] = []
  readonly messages: MessageDialog[] = []
  readonly openedOutside: string[] = []
  readonly trayIcons: TrayOptions[] = []
  isClosed = false
  isSystemDark = false
  readonly #listeners = new Map<string, Set<(detail: never) => void>>()

  /**
   * Fields are set up in the order in which they stand: `all` is the same array as `opened`, so
   * `opened` must come first.
   */
  readonly windows = {
    open: async (options: WindowOptions) => {
      // Ids count from 1. Closed windows stay in `opened`, so a later window doesn't get the id of
      // an earlier one.
      const window = new FakeWindow(this.opened.length + 1, options)
      this.opened.push(window)
      return window
    },
    all: this.opened,
    onAllClosed: (listener: () => void) => listen(this.#listeners, 'allClosed', listener),
  }
  readonly theme = (() => {
    // In the getter below, `this` is the theme object. This arrow function reaches the platform
    // instead, so a test can change `isSystemDark` at any time.
    const isSystemDark = () => this.isSystemDark
    return {
      source: 'system' as ThemeSource,
      get isDark() {
        return this.source === 'system' ? isSystemDark() : this.source === 'dark'
      },
      onChange: () => () => {},
    }
  })()
  readonly dialogs = {
    open: missing,
    save: missing,
    // Answers 0 at once, whatever the dialog offers. A test that needs another answer must replace
    // this function.
    message: async (dialog: MessageDialog) => {
      this.messages.push(dialog)
      return 0
    },
  }
  readonly shell = {
    open: async (target: string) => {
      this.openedOutside.push(target)
    },
  }
  readonly tray = {
    isAvailable: async () => true,
    create: (icon: TrayOptions) => {
      this.trayIcons.push(icon)
      // Takes the icon out again, so that `trayIcons` lists those still on show.
      return { dispose: () => void this.trayIcons.splice(this.trayIcons.indexOf(icon), 1) }
    },
  }
  readonly files = { allow: () => {} }
  readonly clipboard = { writeText: missing }
  readonly hiddenPages = { open: missing }
  readonly browserProgram = process.execPath
  registerScheme = async () => false
  resolveProxy = async () => 'DIRECT'
  graphicsCards = async () => []
  userAgent = async () => 'Fake/1.0'

  onGone(listener: (exit: Exit) => void) {
    return listen(this.#listeners, 'gone', listener)
  }
  async close() {
    this.isClosed = true
  }
  /**
   * Only tells the listeners of `onAllClosed`. The windows themselves aren't closed, and closing
   * them one by one doesn't cause this event.
   */
  closeAllWindows() {
    for (const listener of this.#listeners.get('allClosed') ?? []) listener(undefined as never)
  }
  loseBrowser(exit: Exit) {
    for (const listener of this.#listeners.get('gone') ?? []) listener(exit as never)
  }
}

/**
 * Shared by windows and platform. The listeners are a set: one that is added twice for an event is
 * called once, and a single dispose removes it.
 */
function listen(
  all: Map<string, Set<(detail: never) => void>>,
  event: string,
  listener: (detail: never) => void,
): Dispose {
  const listeners = all.get(event) ?? new Set()
  all.set(event, listeners.add(listener))
  return () => listeners.delete(listener)
}

import type { DownloadUpdate } from '../../bridge/web-view'
import type { ShareItem } from '../../bridge/wire/pieces'

export type Dispose = () => void

export interface Size {
  width: number
  height: number
}

export interface Bounds extends Size {
  left: number
  top: number
}

export interface PlatformOptions {
  /** The browser keeps its own data here. */
  profileFolder: string
  /** The built pages of the window; they share one origin. */
  pagesFolder: string
  /** Runs in the top frame of the application's windows before any script of the page. */
  pageScript: string
  /** Set only by developers: pages come from this address instead of the folder. */
  developmentServer?: string
  useGpu: boolean
  /** What `theme.source` begins with. A dark start shows no light window until the page is painted. */
  themeSource?: ThemeSource
  onRequest(name: string, args: unknown[], from: AppWindow): Promise<unknown>
  onMessage(name: string, payload: unknown, from: AppWindow): void
}

/** The desktop. Methods that need the browser wait until it has started. */
export interface Platform {
  readonly windows: Windows
  readonly theme: Theme
  readonly files: FileAddresses
  readonly dialogs: Dialogs
  readonly clipboard: Clipboard
  readonly shell: Shell
  readonly tray: TrayHost
  readonly hiddenPages: HiddenPages
  /** The path of the browser program, for callers that start a browser of their own. */
  readonly browserProgram: string
  /** Makes the system open `scheme://` links with this application. Returns false where that isn't possible. */
  registerScheme(scheme: string, command: string[], icon?: string): Promise<boolean>
  /** The proxy that the system would use for an address: "DIRECT", "PROXY host:port" or "SOCKS host:port". */
  resolveProxy(url: string): Promise<string>
  graphicsCards(): Promise<GraphicsCard[]>
  userAgent(): Promise<string>
  /** The listener is called when the browser ends unexpectedly. */
  onGone(listener: (exit: { code: number | null; signal: NodeJS.Signals | null }) => void): Dispose
  /** Closes all windows and ends the browser. */
  close(): Promise<void>
}

export interface GraphicsCard {
  vendor: string
  model: string
  /** Megabytes, where known. */
  memory?: number
}

export interface WindowOptions {
  /** A page of the pages folder, with its hash if any. */
  page: string
  title: string
  size: Size
  minimumSize?: Size
}

export interface Windows {
  open(options: WindowOptions): Promise<AppWindow>
  readonly all: readonly AppWindow[]
  onAllClosed(listener: () => void): Dispose
}

export interface WindowEvents {
  /** Each time the page has loaded, reloads included. */
  loaded: undefined
  loadFailed: { errorCode: number; errorDescription: string; validatedURL: string }
  domReady: undefined
  consoleError: { message: string; line: number; sourceId: string }
  crashed: { reason: string; exitCode: number }
  unresponsive: undefined
  /** The page tried to open this web address in a new window, or in place of the application. Neither happens. */
  outsideAddress: string
  closed: undefined
}

export interface AppWindow {
  readonly id: number
  readonly isClosed: boolean
  /** Sends a message to the page's listeners, in order. Does nothing when the window has closed. */
  push(stream: string, payload: unknown): void
  /** `share` is called with each item of the request's long list, and can replace it by an equal one in memory. */
  shareItems(request: string, share: ShareItem): void
  /** Restores a minimised window and brings it to the front. */
  focus(): Promise<void>
  bounds(): Promise<Bounds>
  setBounds(bounds: Partial<Bounds>): Promise<void>
  close(): Promise<void>
  /**
   * Closes the window as the user would. Resolves to false if the browser asks him about lost work and he stays, and to
   * true also if the page hangs. Its window then closes only with the browser.
   */
  requestClose(): Promise<boolean>
  /** The path of a picked or dropped file that the page holds in the named slot of its global scope. */
  pathOfFile(slot: string): Promise<string | undefined>
  /**
   * Compiles a function in the page, whose content policy forbids it to do that itself, and leaves it in the named slot
   * of the page's global scope. Throws on a syntax error.
   */
  defineFunction(slot: string, parameters: string[], body: string): Promise<void>
  /**
   * Takes over the empty frame with this id in the page and shows outside pages in it, until the frame is removed.
   * `earlierUrls` is the history before the first page, with the latest address last.
   */
  webView(frameElementId: string, earlierUrls?: string[]): Promise<WebView>
  on<Event extends keyof WindowEvents>(event: Event, listener: (detail: WindowEvents[Event]) => void): Dispose
}

export interface WebViewEvents {
  startedLoading: undefined
  stoppedLoading: undefined
  /** The document is complete; its pictures may still be loading. */
  domReady: undefined
  /** A new document is shown; its address. */
  navigated: string
  /** The document has taken another address. */
  navigatedInPage: string
  /** This address can't be loaded. The view shows the browser's error page. */
  loadFailed: string
  /** The page tried to open a new window with this address. None was opened. */
  newWindow: string
  download: DownloadUpdate
  /** The frame has been removed, or the page that held it. */
  closed: undefined
}

export interface WebView {
  /** Throws for anything but a web address. The events report whether the page has loaded. */
  load(url: string): Promise<void>
  back(): Promise<void>
  forward(): Promise<void>
  reload(): Promise<void>
  /** `urls` ends with the address that is shown. */
  history(): Promise<{ urls: string[]; canGoBack: boolean; canGoForward: boolean }>
  /** Runs source text in an isolated world, which the site's scripts don't see. Fails after ten seconds. */
  run<T>(source: string): Promise<T>
  /**
   * Runs source text among the site's own scripts, which can see and change what it does. Fails after ten seconds.
   */
  runInSite(source: string): Promise<void>
  on<Event extends keyof WebViewEvents>(
    event: Event,
    listener: (detail: WebViewEvents[Event]) => void,
  ): Dispose
}

export type ThemeSource = 'light' | 'dark' | 'system'

export interface Theme {
  source: ThemeSource
  /** Whether dark colours are in use now, with the source applied. */
  readonly isDark: boolean
  onChange(listener: (isDark: boolean) => void): Dispose
}

/** Pages may load local files only from folders that were allowed. */
export interface FileAddresses {
  /** With `name`, only the files of that name, wherever they lie in the folder. */
  allow(folder: string, name?: string): void
}

export interface FileFilter {
  name: string
  /** Without dots; "*" for all files. */
  extensions: string[]
}

export interface FileDialog {
  title?: string
  buttonLabel?: string
  defaultPath?: string
  filters?: FileFilter[]
}

export interface Dialogs {
  /** The chosen paths; empty when cancelled. */
  open(options: FileDialog & { directory?: boolean; multiple?: boolean }): Promise<string[]>
  save(options: FileDialog): Promise<string | undefined>
  /** The index of the pressed button; undefined when closed in another way. */
  message(options: MessageDialog): Promise<number | undefined>
}

export interface MessageDialog {
  kind: 'info' | 'warning' | 'error' | 'question'
  title: string
  message: string
  detail?: string
  /** At most three, because some systems show no more. By default, there is only "OK". */
  buttons?: string[]
}

export interface Clipboard {
  writeText(text: string): Promise<void>
}

export interface Shell {
  /** Opens an address or a path in the system's default program. */
  open(target: string): Promise<void>
}

export interface TrayMenuItem {
  label: string
  onClick(): void
}

export interface TrayOptions {
  icon: string
  tooltip: string
  /** null draws a separator. */
  menu: (TrayMenuItem | null)[]
  onClick(): void
  /** The icon could not be shown, or is lost. */
  onError(error: unknown): void
}

export interface TrayHost {
  /** Whether the desktop shows tray icons now. */
  isAvailable(): Promise<boolean>
  /** Returns undefined where tray icons aren't supported. */
  create(options: TrayOptions): { dispose(): void } | undefined
}

/** Opens invisible pages for captures, printing and the cards of exported videos, in a browser of their own. */
export interface HiddenPages {
  /** Resolves when the page has loaded. Throws when it can't be loaded or takes too long. */
  open(url: string, options?: HiddenPageOptions): Promise<HiddenPage>
}

export interface HiddenPageOptions {
  size?: Size
  userAgent?: string
  /** Such as "http://host:port" or "socks5://host:port". By default, the system's proxy is used. */
  proxyServer?: string
  /** How long the page may take to load, half a minute by default, and the message of the error after that. */
  loadTimeout?: { ms: number; message: string }
}

export interface HiddenPage {
  /** Runs source text in the page; a promise is awaited. */
  run<T>(source: string): Promise<T>
  png(options?: { fullPage?: boolean }): Promise<Uint8Array>
  mhtml(): Promise<string>
  pdf(): Promise<Uint8Array>
  close(): Promise<void>
}

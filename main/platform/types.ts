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

/** Returns at once; what needs the browser waits for it by itself. */
export interface Platform {
  readonly windows: Windows
  readonly theme: Theme
  readonly files: FileAddresses
  readonly dialogs: Dialogs
  readonly clipboard: Clipboard
  readonly shell: Shell
  readonly tray: TrayHost
  readonly hiddenPages: HiddenPages
  /** The program that draws the windows, for those who need a browser of their own. */
  readonly browserProgram: string
  /** Registers this application with the system as the one that opens `scheme://` links. False where it can't. */
  registerScheme(scheme: string, command: string[], icon?: string): Promise<boolean>
  /** The proxy that the system would use for an address: "DIRECT", "PROXY host:port" or "SOCKS host:port". */
  resolveProxy(url: string): Promise<string>
  graphicsCards(): Promise<GraphicsCard[]>
  userAgent(): Promise<string>
  /** The browser ended without being asked to. */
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
  /** The page wanted a new window, or wanted to leave the application, for this web address. Both are refused. */
  outsideAddress: string
  closed: undefined
}

export interface AppWindow {
  readonly id: number
  readonly isClosed: boolean
  /** To the page's listeners, in order. Dropped when the window is gone. */
  push(stream: string, payload: unknown): void
  /** For a request whose long list is mostly one that the host holds already: `share` gets each item as it arrives. */
  shareItems(request: string, share: ShareItem): void
  /** Restores a minimised window and brings it to the front. */
  focus(): Promise<void>
  bounds(): Promise<Bounds>
  setBounds(bounds: Partial<Bounds>): Promise<void>
  close(): Promise<void>
  /** The path of a picked or dropped file that the page holds in the named slot of its global scope. */
  pathOfFile(slot: string): Promise<string | undefined>
  /**
   * Compiles a function in the page, whose content policy forbids it to do that itself, and leaves it in the named slot
   * of the page's global scope. Throws on a syntax error.
   */
  defineFunction(slot: string, parameters: string[], body: string): Promise<void>
  /**
   * Takes over the empty frame with this id in the page and shows outside pages in it, until the frame is removed.
   * `earlierUrls` are where "back" leads from the first page, the nearest last.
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
  /** This address is out of reach. The view shows the browser's own page about it. */
  loadFailed: string
  /** The page wanted a new window at this address; none was opened. */
  newWindow: string
  /** The frame has been removed, or the page that held it. */
  closed: undefined
}

export interface WebView {
  /** Web addresses only. What comes of it, the events tell. */
  load(url: string): Promise<void>
  back(): Promise<void>
  forward(): Promise<void>
  reload(): Promise<void>
  /** `urls` ends with the address that is shown. */
  history(): Promise<{ urls: string[]; canGoBack: boolean; canGoForward: boolean }>
  /** Runs source text in an isolated world, which the site's scripts don't see. Fails after ten seconds. */
  run<T>(source: string): Promise<T>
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
  /** Three at most: some systems show no more. Without any there is "OK". */
  buttons?: string[]
}

export interface Clipboard {
  writeText(text: string): Promise<void>
}

export interface Shell {
  /** An address or a path, opened with what the system has for it. */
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
  /** Undefined where the system has no place for tray icons that we can reach. */
  create(options: TrayOptions): { dispose(): void } | undefined
}

/** Pages that nobody sees: captures, printing, cards for video export. They run in a browser of their own. */
export interface HiddenPages {
  /** Resolves once the page has loaded. Fails when it can't be reached, or takes too long. */
  open(url: string, options?: HiddenPageOptions): Promise<HiddenPage>
}

export interface HiddenPageOptions {
  size?: Size
  userAgent?: string
  /** Such as "http://host:port" or "socks5://host:port"; that of the system without it. */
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

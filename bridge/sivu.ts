// Builds `SIVU`, the object through which a page calls the host, and `hostChannel` for requests that have no function
// on `SIVU`.
import type { Connection } from './connection'
import { type PageMessages, type PushStreams, pluginStream } from './pushes'
import type { DeepLinkNavigation, PushMessage, SyncProgressEvent } from './records'
import { aliases, type RequestAnswer, type RequestArgs, type RequestName, requests } from './requests'
import { fileAddress, type PageFacts } from './wire/messages'

type Call<Name extends RequestName> = (...args: RequestArgs<Name>) => Promise<RequestAnswer<Name>>
type SivuRequest = keyof typeof requests
/**
 * `infer Name` makes the union distribute, so the names are tested one by one. A name such as
 * 'file.exportPdf' yields 'file', while a name without a dot yields never and drops out.
 */
type Namespace = SivuRequest extends infer Name
  ? Name extends `${infer Space}.${string}`
    ? Space
    : never
  : never

type TopLevelRequests = {
  [Name in SivuRequest as Name extends `${string}.${string}` ? never : Name]: Call<Name>
}
type NamespaceRequests = {
  [Space in Namespace]: {
    [Name in SivuRequest as Name extends `${Space}.${infer Member}` ? Member : never]: Call<Name>
  }
}

/** The first argument of listeners. It is empty, and only exists because their signature has it. */
type TransportEvent = object
type KeyedHandler = (event: TransportEvent, message: PushMessage) => void
type Unsubscribe = () => void

interface LocalMembers {
  isMac: boolean
  isWindows: boolean
  isLinux: boolean
  isMacIntel: boolean
  platform: string
  isProd: true
  isDev: false
  getLocalPath(parts: string[]): string
  /** The address under which the page loads a local file. */
  getFileAddress(path: string): string
  /** The absolute path of a file that the user picked or dropped; undefined for one made in memory. */
  getPathForFile(file: File): Promise<string | undefined>
  onStaticServerUrl(handler: (address: string) => void): Unsubscribe
  handleMessage(handler: KeyedHandler, key: string): void
  removeHandler(key: string): void
  handlePluginEvent(pluginId: string, handler: KeyedHandler, key: string): void
  removePluginHandler(key: string): void
  handleTranslateWindow(handler: KeyedHandler): void
  removeTranslateWindow(): void
  handleOpenUrl(handler: (link: DeepLinkNavigation) => void): Unsubscribe
  handleSyncProgress(handler: (progress: SyncProgressEvent) => void): Unsubscribe
}

export type Sivu = LocalMembers &
  TopLevelRequests &
  NamespaceRequests & {
    app: { getCurrentWindow(): { id: number }; getCurrentWindowId(): number }
    file: { exportPDf: Call<'file.exportPdf'> }
    sync: Pick<LocalMembers, 'handleSyncProgress'>
  }

export interface HostChannel {
  invoke(name: string, ...args: unknown[]): Promise<unknown>
  invokeAhead(names: readonly RequestName[]): void
  send<Name extends keyof PageMessages>(name: Name, payload?: PageMessages[Name]): void
  on<Stream extends keyof PushStreams>(
    stream: Stream,
    listener: (event: TransportEvent, payload: PushStreams[Stream]) => void,
  ): Unsubscribe
}

/**
 * The handler for the translate window sits in the same `messages` map as those of
 * `handleMessage`, so a page that passes this key there replaces it.
 */
const TRANSLATE_WINDOW_KEY = 'handleTranslateWindow'
const EVENT: TransportEvent = Object.freeze({})

export function buildSivu(connection: Connection, facts: PageFacts): Sivu {
  const { platform, arch, windowId } = facts
  // The two sets of keys are separate, so a message handler and a plugin handler may use the same
  // key without ending each other's subscription.
  const messages = new KeyedListeners(connection)
  const pluginEvents = new KeyedListeners(connection)
  const listen = <Stream extends keyof PushStreams>(stream: Stream) => {
    return (handler: (payload: PushStreams[Stream]) => void) =>
      connection.on(stream, (payload) => handler(payload as PushStreams[Stream]))
  }
  const handleSyncProgress = listen('sync:progress')

  const local: LocalMembers = {
    isMac: platform === 'darwin',
    isWindows: platform === 'win32',
    isLinux: platform === 'linux',
    isMacIntel: platform === 'darwin' && arch === 'x64',
    platform,
    isProd: true,
    isDev: false,
    getLocalPath: (parts) => joinPath(parts, platform === 'win32' ? '\\' : '/'),
    getFileAddress: (path) => fileAddress(facts, path),
    getPathForFile: (file) => pathForFile(connection, file),
    onStaticServerUrl: listen('static-server-url'),
    handleMessage: (handler, key) => messages.set(key, 'renderer-message', handler),
    removeHandler: (key) => messages.remove(key),
    handlePluginEvent: (pluginId, handler, key) => pluginEvents.set(key, pluginStream(pluginId), handler),
    removePluginHandler: (key) => pluginEvents.remove(key),
    handleTranslateWindow: (handler) => messages.set(TRANSLATE_WINDOW_KEY, 'form-main-window', handler),
    removeTranslateWindow: () => messages.remove(TRANSLATE_WINDOW_KEY),
    handleOpenUrl: queueUntilListening(listen('deeplink-navigation')),
    handleSyncProgress,
  }

  const sivu = { ...local } as Record<string, unknown>
  // A dotted name goes one level down: 'app.getCurrentWindowId' becomes
  // `sivu.app.getCurrentWindowId`, and the first member of a namespace creates its object. A later
  // call with the same name replaces the earlier member, so aliases win over requests, and the
  // members added last win over both.
  const add = (name: string, member: unknown) => {
    const [space, own] = name.split('.') as [string, string?]
    if (!own) sivu[space] = member
    else {
      sivu[space] ??= {}
      ;(sivu[space] as Record<string, unknown>)[own] = member
    }
  }
  for (const [name, { reshape }] of Object.entries(requests)) {
    const toSent = reshape as ((...args: unknown[]) => unknown[]) | undefined
    // Because the function is async, an error thrown by `reshape` becomes a rejected promise,
    // which callers handle like a failed request. Without a `reshape` the arguments go out as they
    // are.
    add(name, async (...args: unknown[]) => connection.request(name, toSent ? toSent(...args) : args))
  }
  for (const [alias, name] of Object.entries(aliases)) {
    add(alias, (...args: unknown[]) => connection.request(name, args))
  }
  add('app.getCurrentWindow', () => ({ id: windowId }))
  add('app.getCurrentWindowId', () => windowId)
  add('sync.handleSyncProgress', handleSyncProgress)
  return sivu as unknown as Sivu
}

export function buildHostChannel(connection: Connection): HostChannel {
  return {
    invoke: (name, ...args) => connection.request(name, args),
    invokeAhead: (names) => connection.requestAhead(names),
    send: (name, payload) => connection.send(name, payload),
    on: (stream, listener) =>
      connection.on(stream, (payload) => listener(EVENT, payload as PushStreams[typeof stream])),
  }
}

/** Keeps one listener for each key, so that a page that registers twice is still called once. */
class KeyedListeners {
  readonly #stop = new Map<string, Unsubscribe>()

  constructor(private readonly connection: Connection) {}

  set(key: string, stream: keyof PushStreams, handler: KeyedHandler) {
    // The old subscription has to end first. Overwriting the map entry alone would lose its
    // unsubscribe function while its handler went on receiving messages.
    this.remove(key)
    this.#stop.set(
      key,
      this.connection.on(stream, (message) => handler(EVENT, message as PushMessage)),
    )
  }

  remove(key: string) {
    this.#stop.get(key)?.()
    this.#stop.delete(key)
  }
}

/**
 * A deep link can arrive before the window's stores listen. The links that arrive until then are queued for the first
 * listener.
 */
function queueUntilListening(listen: (handler: (link: DeepLinkNavigation) => void) => Unsubscribe) {
  const queue: DeepLinkNavigation[] = []
  // This runs while `buildSivu` puts its members together, so queueing starts then and not when
  // the page first calls `handleOpenUrl`.
  let stopQueueing: Unsubscribe | undefined = listen((link) => queue.push(link))
  return (handler: (link: DeepLinkNavigation) => void) => {
    // Queueing ends before the queued links are handed over, and `splice(0)` empties the queue.
    // Later calls find nothing to replay and only subscribe, and links that arrive after the first
    // listener has left are not queued again.
    stopQueueing?.()
    stopQueueing = undefined
    for (const link of queue.splice(0)) handler(link)
    return listen(handler)
  }
}

/**
 * Only the browser knows the path. The page puts the file object into a slot of its global scope, where the host can
 * find it.
 */
async function pathForFile(connection: Connection, file: File) {
  // The random name gives each call a slot of its own, so overlapping calls don't take each
  // other's file. Only this name is sent in the request.
  const slot = `sivu-file-${crypto.randomUUID()}`
  const pageGlobals = globalThis as unknown as Record<string, File | undefined>
  pageGlobals[slot] = file
  try {
    // The `await` holds back `finally` until the request has settled. Without it the slot would be
    // deleted as soon as the request was started, before the host could look into it.
    return (await connection.request('get-file-path', [slot])) as string | undefined
  } finally {
    delete pageGlobals[slot]
  }
}

/** Joins paths like Node.js: separators and dots are resolved, and a trailing separator is kept. */
function joinPath(parts: string[], separator: string): string {
  // Empty parts are dropped first, because ['', 'a'] would otherwise join to '/a' and turn a
  // relative path into an absolute one.
  const joined = parts.filter((part) => part !== '').join(separator)
  if (!joined) return ''
  const isWindows = separator === '\\'
  // The root is split off so that '..' can't remove it. In 'C:\a' it is 'C:\' and counts as
  // absolute; in 'C:a' it is 'C:' and doesn't.
  const [root = ''] = (isWindows ? /^(?:[a-z]:)?[\\/]*/i : /^\/*/).exec(joined) ?? []
  const isAbsolute = /[\\/]$/.test(root)
  const kept: string[] = []
  for (const segment of joined.slice(root.length).split(isWindows ? /[\\/]/ : '/')) {
    if (segment === '' || segment === '.') continue
    // For ['/a', '../../b'] the first '..' removes 'a' and the second is dropped at the root,
    // which gives '/b'. For ['a', '../../b'] the second one is kept, which gives '../b'.
    if (segment !== '..') kept.push(segment)
    else if (kept.length && kept.at(-1) !== '..') kept.pop()
    else if (!isAbsolute) kept.push(segment)
  }
  const start = isWindows ? root.replace(/[\\/]+$/, separator) : root.slice(0, 1)
  // A bare root already ends with its separator, so without the check of `kept.length` '/' would
  // become '//'.
  const end = kept.length && joined.endsWith(separator) ? separator : ''
  // `+` binds tighter than `||`, so '.' replaces only a wholly empty result, such as that of ['a',
  // '..'].
  return start + kept.join(separator) + end || '.'
}

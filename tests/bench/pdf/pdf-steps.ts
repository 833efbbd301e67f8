// The steps of a reader, as functions that run in the window of either program. Only the source of the called function is
// sent there, so it can use nothing from this file but `bench`, which `putTools` installs in the window first.
import type { ViewerApplication } from '../../../base/pdf/viewer-page'

/** The window that shows the pages: the bare viewer itself, or the frame in ours. */
type PagesWindow = typeof globalThis & { PDFViewerApplication: ViewerApplication }
type BareWindow = PagesWindow & { PDFViewerApplication: { open(data: Uint8Array): Promise<void> } }

declare const bench: {
  pagesWindow(): PagesWindow
  /** Starts watching. The returned function ends it and returns the longest time for which the window was blocked. */
  watchStalls(): () => number
  /** Starts watching. The returned function ends it and returns how long each move of the pointer took to be painted. */
  watchMoves(): () => number[]
}

export function putTools() {
  const pagesWindow = () => {
    const frames = [...document.querySelectorAll('iframe')]
    const frame = frames.find((frame) => frame.checkVisibility({ visibilityProperty: true }))
    return (frame?.contentWindow ?? window) as typeof window & typeof globalThis
  }
  const watchStalls = () => {
    const TICK_MS = 1
    let [longest, last] = [0, performance.now()]
    const timer = setInterval(() => {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
    }, TICK_MS)
    return () => {
      clearInterval(timer)
      return longest
    }
  }
  const watchMoves = () => {
    const pages = pagesWindow()
    const isOurs = pages !== window
    const { prototype } = pages.CanvasRenderingContext2D
    const { restore } = prototype
    let painted = 0
    prototype.restore = function () {
      restore.call(this)
      painted = pages.performance.now() // All painting on a page ends with this call.
    }
    const times: number[] = []
    const onMove = async ({ timeStamp }: Event) => {
      do await new Promise(pages.requestAnimationFrame)
      while (isOurs && painted < timeStamp)
      const { port1, port2 } = new MessageChannel() // A new task runs after the frame is painted.
      port1.onmessage = () => times.push(pages.performance.now() - timeStamp)
      port2.postMessage(null)
    }
    const kinds = ['pointermove', 'dragover'] // The browser's own dragging sends no moves of the pointer.
    for (const kind of kinds) pages.addEventListener(kind, onMove, { capture: true })
    return () => {
      for (const kind of kinds) pages.removeEventListener(kind, onMove, { capture: true })
      prototype.restore = restore
      return times
    }
  }
  Object.assign(globalThis, { bench: { pagesWindow, watchStalls, watchMoves } })
}

/** Returns the milliseconds to the first page: from the click on the document, and from the arrival of its bytes. */
export async function openDocument(name: string) {
  const open = new Set(document.querySelectorAll('iframe'))
  const cards = () => [...document.querySelectorAll('article')]
  const card = () => cards().find(({ textContent }) => textContent.startsWith(name))
  while (!card()) {
    cards().at(-1)?.scrollIntoView() // A long list draws only what is in sight.
    await new Promise(requestAnimationFrame)
  }
  const clicked = performance.now()
  card()?.click()
  for (;;) {
    const frame = [...document.querySelectorAll('iframe')].find((frame) => !open.has(frame))
    const application = (frame?.contentWindow as PagesWindow | undefined)?.PDFViewerApplication
    if (application) {
      let arrived = clicked
      const { open } = application
      application.open = (file) => {
        arrived = performance.now()
        return open.call(application, file)
      }
      await new Promise((drawn) => application.eventBus.on('pagerendered', drawn))
      return { fromClick: performance.now() - clicked, fromBytes: performance.now() - arrived }
    }
    await new Promise((resolve) => setTimeout(resolve, 1))
  }
}

/** Resolves once the current page of the shown document is drawn. It needs no `bench`. */
export async function whenPageDrawn() {
  const FINISHED = 3 // The engine's rendering state.
  for (;;) {
    const frames = [...document.querySelectorAll('iframe')]
    const frame = frames.find((frame) => frame.checkVisibility({ visibilityProperty: true }))
    const viewer = (frame?.contentWindow as PagesWindow | undefined)?.PDFViewerApplication?.pdfViewer
    const page = viewer?.getPageView(viewer.currentPageNumber - 1) as { renderingState?: number } | undefined
    if (page?.renderingState === FINISHED) return
    await new Promise(requestAnimationFrame)
  }
}

export function pagesSize() {
  const { innerWidth: width, innerHeight: height } = bench.pagesWindow()
  return { width, height }
}

export function closeLastTab() {
  const buttons = [...document.querySelectorAll<HTMLElement>('[aria-label="Close tab"]')]
  buttons.at(-1)?.click()
}

export async function closeDocument() {
  const buttons = [...document.querySelectorAll<HTMLElement>('[aria-label="Close tab"]')]
  buttons.at(-1)?.click()
  while (!document.querySelector('article')?.checkVisibility())
    await new Promise((resolve) => setTimeout(resolve, 5))
}

export function showHome() {
  const tabs = [...document.querySelectorAll<HTMLElement>('[role="tab"]')]
  tabs.find((tab) => tab.textContent === 'Home')?.click()
}

/** Returns the milliseconds from the click on the tab of an open document until its visible pages are drawn. */
export async function showDocument(name: string) {
  const clicked = performance.now()
  const tabs = [...document.querySelectorAll<HTMLElement>('[role="tab"]')]
  tabs.find((tab) => tab.textContent?.startsWith(name))?.click()
  for (;;) {
    const time = (await new Promise(requestAnimationFrame)) as number
    const pages = bench.pagesWindow()
    if (pages === window || !pages.PDFViewerApplication?.pdfDocument) continue
    const { views } = pages.PDFViewerApplication.pdfViewer._getVisiblePages()
    if (views.length && views.every(({ view }) => view.canvas)) return time - clicked
  }
}

/** Returns the milliseconds from the arrival of the bytes to the first page. */
export async function openBare(name: string) {
  const { eventBus, open } = (window as unknown as BareWindow).PDFViewerApplication
  const data = new Uint8Array(await (await fetch(`${name}.pdf`)).arrayBuffer())
  const started = performance.now()
  const drawn = new Promise((resolve) => eventBus.on('pagerendered', resolve))
  await open(data)
  await drawn
  return performance.now() - started
}

export async function jumpAhead() {
  const { eventBus, pdfViewer } = bench.pagesWindow().PDFViewerApplication
  const started = performance.now()
  const drawn = new Promise<void>((resolve) =>
    eventBus.on('pagerendered', ({ pageNumber }) => pageNumber === 700 && resolve()),
  )
  pdfViewer.currentPageNumber = 700
  await drawn
  return performance.now() - started
}

export async function scroll() {
  const { PDFViewerApplication, document, requestAnimationFrame } = bench.pagesWindow()
  const container = document.querySelector('#viewerContainer') as HTMLElement
  const times: number[] = []
  let blankFrames = 0
  let last = await new Promise(requestAnimationFrame)
  while (times.length < 200) {
    container.scrollTop += 60
    const now = await new Promise(requestAnimationFrame)
    times.push(now - last)
    last = now
    if (PDFViewerApplication.pdfViewer._getVisiblePages().views.some(({ view }) => !view.canvas))
      blankFrames++
  }
  times.sort((a, b) => a - b)
  return { slowFrame: times[190] as number, blankFrames }
}

/** Types a word into the find bar. The returned times count from the last key. */
export async function findInReader(word: string, count: number) {
  const press = { key: 'f', code: 'KeyF', ctrlKey: true, bubbles: true, cancelable: true }
  document.body.dispatchEvent(new KeyboardEvent('keydown', press))
  const wait = () => new Promise((resolve) => setTimeout(resolve, 1))
  const popup = () => [...document.querySelectorAll('.find-popup')].find((popup) => popup.checkVisibility())
  while (!popup()) await wait()
  const input = popup()?.querySelector('input') as HTMLInputElement
  const status = () => popup()?.querySelector('[role="status"]')?.textContent ?? ''
  const endStalls = bench.watchStalls()
  const typed = performance.now()
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, word)
  input.dispatchEvent(new Event('input', { bubbles: true }))
  while (!/^\d+ \/ \d+$/.test(status())) await wait()
  const first = performance.now() - typed
  while (!status().endsWith(` ${count}`)) await wait()
  return { first, all: performance.now() - typed, stall: endStalls() }
}

export async function findBare(word: string, count: number) {
  const { eventBus } = bench.pagesWindow().PDFViewerApplication
  const bus = eventBus as unknown as {
    on(name: string, listener: (event: { matchesCount: { total: number } }) => void): void
    dispatch(name: string, event: object): void
  }
  const endStalls = bench.watchStalls()
  const started = performance.now()
  let first = 0
  const found = new Promise<void>((resolve) =>
    bus.on('updatefindmatchescount', ({ matchesCount: { total } }) => {
      if (total) first ||= performance.now() - started
      if (total === count) resolve()
    }),
  )
  bus.dispatch('find', { type: '', query: word, highlightAll: true })
  await found
  return { first, all: performance.now() - started, stall: endStalls() }
}

/** Converts a point of the first page to a point of the window. */
export function findPlace(x: number, y: number) {
  const pages = bench.pagesWindow()
  const page = pages.PDFViewerApplication.pdfViewer.getPageView(0)
  if (!page) throw new Error('There is no page')
  const [left, top] = page.viewport.convertToViewportPoint(x, y)
  const box = page.div.getBoundingClientRect()
  const frame = pages.frameElement?.getBoundingClientRect()
  return {
    x: (frame?.left ?? 0) + box.left + page.div.clientLeft + left,
    y: (frame?.top ?? 0) + box.top + page.div.clientTop + top,
  }
}

export function chooseTool(name: string) {
  const buttons = [...document.querySelectorAll<HTMLElement>('.toolbar button')]
  buttons.find((button) => button.checkVisibility() && button.ariaLabel === name)?.click()
}

export function startWatching() {
  const [endMoves, endStalls] = [bench.watchMoves(), bench.watchStalls()]
  Object.assign(bench, { endWatching: () => ({ moves: endMoves(), stall: endStalls() }) })
}

export const endWatching = () =>
  (bench as typeof bench & { endWatching(): { moves: number[]; stall: number } }).endWatching()

export function zoomIn(factor: number) {
  bench.pagesWindow().PDFViewerApplication.pdfViewer.currentScale *= factor
}

export function goToStart() {
  bench.pagesWindow().PDFViewerApplication.pdfViewer.currentPageNumber = 1
}

import type { PageChar, RectsPosition, Viewer, ViewerDocument } from '../../../../base/pdf/types'
import {
  createExpression,
  getOriginalPlace,
  isEntireWord,
  type NormalizedText,
  normalizeText,
} from './find-text'
import { getRangeRects } from './selection'
import {
  type FindController,
  type FindControllerCallbacks,
  type FindRequest,
  FindState,
  type MatchesCount,
} from './types'

/** First and last character. */
type Match = readonly [first: number, last: number]

interface SearchablePage extends NormalizedText {
  /** For each character the place in the page's own text where it begins. */
  starts: Uint32Array
}

const REPORT_INTERVAL_MS = 200 // counts that change faster cannot be read
const READ_AHEAD = 8 // pages, two frames' work for the engine; more would keep the page waiting to which one scrolls
const SLICE_MS = 8 // half a frame: meanwhile one goes on typing and scrolling

type Pages = Pick<Viewer, 'pagesCount' | 'currentPageNumber'>

/**
 * Searches the document from the page on the screen onwards. Texts are read once and kept; where a match lies on its page
 * is worked out only for the pages near the screen.
 */
export class PDFFindController implements FindController {
  callbacks: FindControllerCallbacks = { onNavigate() {}, onUpdateMatches() {}, onUpdateState() {} }
  highlightMatches = false
  selected = { pageIdx: -1, matchIdx: -1 }
  state: FindRequest | null = null
  readonly pageMatchesPosition: (RectsPosition[] | undefined)[] = []

  #document: ViewerDocument | null = null
  readonly #texts: (Promise<SearchablePage> | undefined)[] = []
  #matches: (Match[] | undefined)[] = []
  /** Ends a search when the next one begins. */
  #search = new AbortController()
  /** The walk stands before a page that has not been searched yet. */
  #awaited: { pageIndex: number; pagesLeft: number; hasWrapped: boolean } | null = null
  #lastReport = 0

  constructor(
    private readonly pages: Pages,
    /** Those of pages near the screen are at hand, others are read. */
    private readonly characters: {
      get(pageIndex: number): readonly PageChar[] | undefined
      read(pageIndex: number): Promise<readonly PageChar[]>
    },
  ) {}

  setDocument(document: ViewerDocument | null) {
    this.#search.abort()
    this.#forgetMatches()
    this.#texts.length = 0
    this.#document = document
    if (document && this.state) this.#start(this.state)
  }

  find(request: FindRequest) {
    const previous = this.state
    const isNew =
      request.type !== 'again' || JSON.stringify(request.query) !== JSON.stringify(previous?.query)
    this.state = request
    this.#reportState(FindState.PENDING)
    if (!this.#document) return // the search begins with the document
    if (isNew) return this.#start(request)
    if (previous?.pageIndex !== request.pageIndex) this.#searchPages(request, this.selected.pageIdx)
    this.#goOn(request)
  }

  onClose() {
    this.#search.abort()
    this.#awaited = null
    this.highlightMatches = false
    this.#reportState(FindState.FOUND)
    this.state = null // the next search begins anew
  }

  /** The characters of a page have arrived: now its matches can be shown. */
  locateMatches(pageIndex: number) {
    const [matches, chars] = [this.#matches[pageIndex], this.characters.get(pageIndex)]
    if (!matches || !chars || this.pageMatchesPosition[pageIndex]) return
    this.pageMatchesPosition[pageIndex] = matches.map(([first, last]) => ({
      pageIndex,
      rects: getRangeRects(chars, first, last),
    }))
  }

  #start(request: FindRequest) {
    this.#search.abort()
    this.#forgetMatches()
    this.highlightMatches = true
    const pageIndex = request.pageIndex ?? this.pages.currentPageNumber - 1
    if (isEmpty(request.query)) return this.#reportState(FindState.FOUND)
    this.#awaited = { pageIndex, pagesLeft: this.#pagesToSearch, hasWrapped: false }
    this.#searchPages(request, pageIndex)
  }

  #goOn({ findPrevious }: FindRequest) {
    if (this.#awaited) return // it goes on by itself
    const { pageIdx, matchIdx } = this.selected
    const next = matchIdx + (findPrevious ? -1 : 1)
    if (pageIdx < 0) return this.#reportState(FindState.NOT_FOUND)
    if (this.#matches[pageIdx]?.[next]) return this.#select(pageIdx, next, false)
    this.#awaited = { pageIndex: pageIdx, pagesLeft: this.#pagesToSearch, hasWrapped: false }
    this.#advance()
    this.#walk()
  }

  get #pagesToSearch() {
    return this.state?.pageIndex === undefined ? this.pages.pagesCount : 1
  }

  // Reading and searching, page by page

  async #searchPages(request: FindRequest, start: number) {
    this.#search.abort()
    this.#search = new AbortController()
    const { signal } = this.#search
    const count = this.#pagesToSearch
    let sliceEnd = performance.now() + SLICE_MS
    for (let step = 0; step < count; step++) {
      const pageIndex = (start + step) % this.pages.pagesCount
      const text = this.#readText(pageIndex)
      for (let ahead = 1; ahead <= READ_AHEAD && step + ahead < count; ahead++)
        this.#readText((pageIndex + ahead) % this.pages.pagesCount)
      const page = await text
      if (performance.now() > sliceEnd) {
        await nextTask()
        sliceEnd = performance.now() + SLICE_MS
      }
      if (signal.aborted) return
      const matches = findMatches(page, request)
      this.#matches[pageIndex] = matches
      this.locateMatches(pageIndex)
      if (this.#awaited?.pageIndex === pageIndex) this.#walk()
      if (matches.length) this.#reportMatches(REPORT_INTERVAL_MS)
      else if (this.#awaited) this.#reportProgress((step + 1) / count)
    }
    this.#reportMatches()
  }

  #readText(pageIndex: number): Promise<SearchablePage> {
    this.#texts[pageIndex] ??= this.#readPage(pageIndex)
    return this.#texts[pageIndex]
  }

  async #readPage(pageIndex: number): Promise<SearchablePage> {
    try {
      const { text, starts } = (await this.#document?.getPageText({ pageIndex })) ?? nothing
      return { ...normalizeText(text.trimEnd()), starts }
    } catch (error) {
      console.warn(`The text of page ${pageIndex + 1} could not be read:`, error)
      return { ...normalizeText(''), starts: nothing.starts }
    }
  }

  // From match to match

  /** To the nearest match from the awaited page on, or until it has to wait for a page. */
  #walk() {
    while (this.#awaited) {
      const { pageIndex, pagesLeft, hasWrapped } = this.#awaited
      const matches = this.#matches[pageIndex]
      if (!matches) return
      if (matches.length) {
        this.#awaited = null
        return this.#select(pageIndex, this.state?.findPrevious ? matches.length - 1 : 0, hasWrapped)
      }
      if (pagesLeft <= 1) {
        this.#awaited = null
        return this.#reportState(FindState.NOT_FOUND)
      }
      this.#advance()
    }
  }

  #advance() {
    if (!this.#awaited) return
    const { pageIndex, pagesLeft, hasWrapped } = this.#awaited
    const { pagesCount } = this.pages
    if (this.#pagesToSearch === 1) {
      this.#awaited = { pageIndex, pagesLeft, hasWrapped: true }
      return
    }
    const next = pageIndex + (this.state?.findPrevious ? -1 : 1)
    const isOutside = next < 0 || next >= pagesCount
    this.#awaited = {
      pageIndex: (next + pagesCount) % pagesCount,
      pagesLeft: pagesLeft - 1,
      hasWrapped: hasWrapped || isOutside,
    }
  }

  async #select(pageIdx: number, matchIdx: number, hasWrapped: boolean) {
    const selected = { pageIdx, matchIdx }
    this.selected = selected
    this.#reportState(hasWrapped ? FindState.WRAPPED : FindState.FOUND)
    const chars = await this.characters.read(pageIdx)
    const match = this.#matches[pageIdx]?.[matchIdx]
    if (this.selected !== selected || !match) return // one has gone on meanwhile
    this.locateMatches(pageIdx)
    this.callbacks.onNavigate({ pageIndex: pageIdx, rects: getRangeRects(chars, ...match) })
  }

  #forgetMatches() {
    this.#awaited = null
    this.selected = { pageIdx: -1, matchIdx: -1 }
    this.#matches = []
    this.pageMatchesPosition.length = 0
  }

  // Reports

  #reportState(state: FindState) {
    this.#lastReport = performance.now()
    this.callbacks.onUpdateState({
      state,
      previous: this.state?.findPrevious,
      entireWord: this.state?.entireWord,
      matchesCount: this.#matchesCount,
      rawQuery: this.state?.query ?? null,
    })
  }

  #reportMatches(interval = 0) {
    if (performance.now() - this.#lastReport < interval) return
    this.#lastReport = performance.now()
    this.callbacks.onUpdateMatches({ matchesCount: this.#matchesCount })
  }

  #reportProgress(share: number) {
    if (performance.now() - this.#lastReport < REPORT_INTERVAL_MS) return
    this.#lastReport = performance.now()
    this.callbacks.onProgress?.(share)
  }

  get #matchesCount(): MatchesCount {
    const { pageIdx, matchIdx } = this.selected
    const match = this.#matches[pageIdx]?.[matchIdx]
    if (!match) {
      return {
        current: 0,
        total: 0,
        currentPageIndex: -1,
        currentOffsetStart: -1,
        currentOffsetEnd: -1,
      }
    }
    let [total, before] = [0, 0]
    for (const [index, matches] of this.#matches.entries()) {
      if (index === pageIdx) before = total
      total += matches?.length ?? 0
    }
    return {
      current: before + matchIdx + 1,
      total,
      currentPageIndex: pageIdx,
      currentOffsetStart: match[0],
      currentOffsetEnd: match[1],
    }
  }
}

const nothing = { text: '', starts: new Uint32Array() }

const isEmpty = (query: FindRequest['query']) => ![query].flat().some((text) => text.trim())

const nextTask = () => new Promise<void>((resolve) => setTimeout(resolve))

function findMatches(page: SearchablePage, { query, caseSensitive, entireWord }: FindRequest): Match[] {
  const expression = createExpression(query, caseSensitive, page)
  if (!expression) return []
  const matches: Match[] = []
  for (const match of page.text.matchAll(expression)) {
    const found = match[0].trimStart() // signs are found with the blanks before them
    const index = match.index + match[0].length - found.length
    if (!found || (entireWord && !isEntireWord(page.text, index, found.length))) continue
    const { start, end } = getOriginalPlace(page, index, found.length)
    matches.push([charAt(page.starts, start), charAt(page.starts, end - 1)])
  }
  return matches
}

/** The character to which a place in the text belongs. */
function charAt(starts: Uint32Array, place: number): number {
  let [low, high] = [0, starts.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if ((starts[middle] as number) <= place) low = middle + 1
    else high = middle
  }
  return low - 1
}
